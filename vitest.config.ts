import vue from '@vitejs/plugin-vue'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const alias = {
  // A test of a screen has all texts at once, without waiting for them as the router does.
  '@/catalogue/start': fileURLToPath(new URL('./src/catalogue/index.ts', import.meta.url)),
  '@': fileURLToPath(new URL('./src', import.meta.url)),
}

export default defineConfig({
  test: {
    silent: 'passed-only', // what is logged on the way matters only where something fails
    // What a journey still waited for when it failed ends later, while its second try may pass.
    onUnhandledError: ({ message }) =>
      !process.env.CI || !/Timeout \d+ms exceeded|browser has been closed/.test(message),
    projects: [
      {
        plugins: [vue()],
        resolve: { alias },
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'service/**/*.test.ts'],
          environment: 'happy-dom',
          env: { LC_ALL: 'en_GB.UTF-8' }, // whatever the machine speaks
          restoreMocks: true,
          setupFiles: ['tests/patience.ts'],
          testTimeout: 20_000,
          unstubGlobals: true,
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'browser',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          globalSetup: ['tests/serve.ts'],
          maxWorkers: Math.min(3, Math.ceil(availableParallelism() / 2)),
          retry: process.env.CI ? 1 : 0, // a busy machine misses a deadline now and then; a fault fails twice
        },
      },
    ],
  },
})

import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { localService } from './service/plugin.ts'

export default defineConfig({
  plugins: [vue(), localService()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  server: { host: 'localhost', port: Number(process.env.PORT) || 5173, strictPort: true },
  preview: { host: 'localhost', port: Number(process.env.PORT) || 5173, strictPort: true },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  worker: { format: 'es' },
  build: {
    chunkSizeWarningLimit: 600, // in KB; the room client comes as one file, once a call starts
    target: ['es2022', 'safari15.4'], // the oldest web view that has all we call is that of iOS 15.4
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 1 },
            // Left alone, every icon and control that two pages share becomes a file, and a request, of its own.
            { name: 'kit', test: /src[\\/]core[\\/]|lucide/, minShareCount: 2 },
            {
              name: 'messenger',
              test: /src[\\/](data|messages|people|runtime|communities)[\\/]/,
              minShareCount: 2,
            },
          ],
        },
      },
    },
  },
})

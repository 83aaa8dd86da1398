import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { localService } from './service/plugin'

export default defineConfig({
  plugins: [vue(), localService()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  server: { host: 'localhost', port: Number(process.env.PORT) || 5173, strictPort: true },
  preview: { host: 'localhost', port: Number(process.env.PORT) || 5173, strictPort: true },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  worker: { format: 'es' },
  build: { target: 'es2022', reportCompressedSize: true },
})

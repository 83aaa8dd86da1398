import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import { localService } from './service/plugin.ts'

/** Lists in the page what the client loads later, for src/core/lateFiles.ts: all but the labs and the large QR reader. */
const listLateFiles = (): Plugin => ({
  name: 'parlivo-late-files',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const files = new Set<string>()
      const add = (name: string): void => {
        const file = bundle[name]
        if (files.has(name) || file?.type !== 'chunk') return
        files.add(name)
        file.imports.forEach(add) // first: styles must follow those that they change
        file.viteMetadata?.importedCss.forEach((style) => files.add(style))
        files.delete(name)
        files.add(name) // last: what is tapped opens once its script is there, and would have no styles yet
      }
      for (const [name, file] of Object.entries(bundle))
        if (file.type === 'chunk' && !file.moduleIds.some((id) => /[\\/](labs|zxing-wasm)[\\/]/.test(id)))
          add(name)
      const children = [...files]
        .filter((name) => !html.includes(name))
        .map((name) => {
          const rel = name.endsWith('.css') ? 'stylesheet' : 'modulepreload'
          // Without `crossorigin` some browsers say of a script that runs already that it has failed.
          return { tag: 'link', attrs: { rel, href: `/${name}`, crossorigin: true } }
        })
      return [{ tag: 'template', children, injectTo: 'body' }]
    },
  },
})

export default defineConfig({
  plugins: [vue(), listLateFiles(), localService()],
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
              test: /src[\\/](data|messages|people|runtime|communities|calls)[\\/]/,
              minShareCount: 2,
            },
          ],
        },
      },
    },
  },
})

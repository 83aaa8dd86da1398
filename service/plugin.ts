// Runs the local service inside the dev and the preview server, on the page's own port.
import { fileURLToPath } from 'node:url'
import { runnerImport, type Plugin, type PreviewServer, type ViteDevServer } from 'vite'
import type * as Service from './service'

async function attach({ middlewares, httpServer, config }: ViteDevServer | PreviewServer) {
  // Loaded here and not imported above: builds do without it, and a change in it does not restart every dev server.
  const file = fileURLToPath(new URL('./service.ts', import.meta.url))
  const { module } = await runnerImport<typeof Service>(file)
  const service = module.createService((line) => config.logger.info(line))
  httpServer?.on('upgrade', service.upgrade)
  middlewares.use((request, response, next) => {
    if (service.owns(request.url)) void service.answer(request, response)
    else next()
  })
}

export const localService = (): Plugin => ({
  name: 'parlivo-local-service',
  // The service lets every origin in; Vite's own rule would turn away the phone builds before they reach it.
  config: () => ({ server: { cors: false }, preview: { cors: false } }),
  configureServer: attach,
  configurePreviewServer: attach,
})

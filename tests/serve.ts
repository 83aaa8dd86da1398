// Builds the client once and serves it with the local service for all browser tests.
import type { AddressInfo } from 'node:net'
import { build, preview } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
  }
}

export default async function setup(project: TestProject) {
  await build({ logLevel: 'warn' })
  const server = await preview({
    preview: { port: 0, strictPort: false, host: 'localhost' },
    logLevel: 'warn',
  })
  const { port } = server.httpServer.address() as AddressInfo
  project.provide('address', `http://localhost:${port}`)
  return () => server.close()
}

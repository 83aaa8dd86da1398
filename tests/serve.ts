// Builds the client once and serves it with the local service for all browser tests.
import { execSync } from 'node:child_process'
import type { AddressInfo } from 'node:net'
import { preview } from 'vite'
import type { TestProject } from 'vitest/node'
import { findBrowser } from '../scripts/browser.mjs'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
  }
}

export default async function setup(project: TestProject) {
  process.env.CHROMIUM_PATH = findBrowser()
  // In a process of its own: in this one everything counts as under test, and people get another build.
  const env = { ...process.env, NODE_ENV: 'production' }
  execSync('npm run --silent build -- --logLevel warn', { env, stdio: 'inherit' })
  const server = await preview({
    preview: { port: 0, strictPort: false, host: 'localhost' },
    logLevel: 'warn',
  })
  const { port } = server.httpServer.address() as AddressInfo
  project.provide('address', `http://localhost:${port}`)
  return () => server.close()
}

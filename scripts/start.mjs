/*
 * Installs what is missing, then serves the project with Vite and prints the demo accounts to sign
 * in with. Vite is imported only after `installPackages`, because a static import would be
 * resolved before that and fail on a first start.
 */
import { installPackages, root } from './packages.mjs'

installPackages()
process.chdir(root)
const { createServer } = await import('vite')
const server = await createServer()
await server.listen()
server.bindCLIShortcuts()

const { demoAccounts } = await server.ssrLoadModule('/service/people.ts')
console.log(`\nParlivo is running: http://localhost:${server.config.server.port}/\n\nSign in as one of:`)
for (const { nickname, password, name } of demoAccounts)
  console.log(`  ${nickname.padEnd(10)} ${password.padEnd(11)} ${name}`)
console.log('\nOpen a second browser profile to talk to yourself. Ctrl+C stops the server.')

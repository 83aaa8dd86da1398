import { installPackages, run } from './packages.mjs'
import { findBrowser } from './browser.mjs'

installPackages()
process.env.CHROMIUM_PATH = findBrowser()

const steps = ['types', 'lint', 'unit', 'browser'] // the browser tests run on the production build
for (const step of steps) {
  console.log(`\n=== ${step}`)
  run('npm', ['run', '--silent', step])
}

import { execFile } from 'node:child_process'
import { installPackages, root, run } from './packages.mjs'

installPackages()

/** Prints what it has to say when it is done. */
const check = (step) =>
  new Promise((resolve) => {
    const options = { cwd: root, shell: process.platform === 'win32', maxBuffer: Infinity }
    execFile('npm', ['run', '--silent', step], options, (error, output, errors) => {
      console.log(`\n=== ${step}\n${output}${errors}`)
      resolve(!error)
    })
  })

const results = await Promise.all(['types', 'lint', 'style', 'unit'].map(check))
if (results.includes(false)) process.exit(1)

console.log('\n=== browser') // on the production build
run('npm', ['run', '--silent', 'browser'])

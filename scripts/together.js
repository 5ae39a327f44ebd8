// Runs scripts of package.json side by side; each shows what it said when it has ended.
import { spawn } from 'node:child_process'

/** @param {string} name @returns {Promise<boolean>} */
const passes = (name) =>
  new Promise((done) => {
    const start = performance.now()
    const child = spawn(`npm run --silent ${name}`, { shell: true })
    /** @type {Buffer[]} */
    const said = []
    child.stdout.on('data', (text) => said.push(text))
    child.stderr.on('data', (text) => said.push(text))
    child.on('close', (code) => {
      const seconds = Math.round((performance.now() - start) / 1000)
      process.stdout.write(Buffer.concat(said))
      console.log(`${name} ${code === 0 ? 'passed' : 'failed'} after ${seconds} s`)
      done(code === 0)
    })
  })

const passed = await Promise.all(process.argv.slice(2).map(passes))
process.exitCode = passed.every(Boolean) ? 0 : 1

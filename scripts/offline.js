import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { offlineWorker } from './offline-worker.js'

const checksum = (/** @type {string | Buffer} */ content) =>
  `sha256-${createHash('sha256').update(content).digest('base64')}`

/** Makes the worker that keeps the files of a folder, save itself and what nobody needs offline. */
export function writeWorker(/** @type {string} */ folder) {
  /** @type {Record<string, string>} */
  const files = {}
  /** @type {Record<string, string[]>} */
  const pages = {}
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || ['sw.js', 'licenses.md'].includes(entry.name)) continue
    const path = join(entry.parentPath, entry.name)
    const name = path.slice(join(folder, '/').length).replaceAll('\\', '/')
    const content = readFileSync(path)
    if (!name.endsWith('.html')) files[name] = checksum(content)
    else pages[name.replace('index.html', '')] = `${content}`.match(/assets\/[\w.-]+/g) ?? []
  }
  const version = checksum(JSON.stringify([files, pages]))
  const build = JSON.stringify({ version, files, pages })
  writeFileSync(join(folder, 'sw.js'), `(${offlineWorker})(${build})\n`)
}

/**
 * Has the built application start without a network once it has been visited.
 * @returns {import('vite').Plugin}
 */
export const offlineStart = () => ({
  name: 'offline-start',
  apply: 'build',
  writeBundle: ({ dir = '' }) => writeWorker(dir),
})

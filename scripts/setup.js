// Gets a fresh machine ready, with nothing but Node.js on it: installs the locked packages when
// they are missing or differ from package-lock.json and, with --browser, finds the browsers.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

const root = new URL('..', import.meta.url)

/** @param {string} file @returns {Record<string, { version?: string, optional?: boolean }>} */
const lockedPackages = (file) => {
  const path = new URL(file, root)
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {}
}

/** @param {string} command @param {string[]} args */
const run = (command, args) =>
  spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  }).status === 0

/** @param {string} reason @returns {never} */
const stop = (reason) => {
  console.error(reason)
  process.exit(1)
}

// ESLint names them so.
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
const isSupported = major === 20 ? minor >= 19 : major === 22 ? minor >= 13 : major >= 24
if (!isSupported) {
  stop(`Node.js 20.19, 22.13, 24 or newer is needed; this is ${process.version}.`)
}

// npm keeps its own list of what it has installed.
const installed = lockedPackages('node_modules/.package-lock.json')
const stale = Object.entries(lockedPackages('package-lock.json')).some(
  ([path, wanted]) =>
    path !== '' && !wanted.optional && installed[path]?.version !== wanted.version,
)
// The tools that build are needed also where NODE_ENV says "production".
const install = ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']
if (stale && !run('npm', install)) {
  stop('The packages could not be installed; npm says why above.')
}

if (process.argv.includes('--browser')) {
  // It asks a package, which is here only now.
  const { findChromium, findProgram } = await import('./chromium.js')
  const debianRoot = existsSync('/etc/debian_version') && process.getuid?.() === 0
  /** @param {string[]} packages */
  const installOnDebian = (...packages) =>
    debianRoot &&
    run('apt-get', ['update', '-q']) &&
    run('apt-get', ['install', '-qy', ...packages])

  const got =
    findChromium() ||
    installOnDebian('chromium') ||
    run('npx', ['playwright', 'install', 'chromium'])
  if (!got) {
    stop('The journeys need Chromium: install it, or set CHROMIUM to the path of its program.')
  }

  // One journey runs in Firefox and WebKit, too.
  const hasOthers = ['firefox-esr', 'WebKitWebDriver', 'Xvfb'].every((name) => findProgram([name]))
  if (!hasOthers && !installOnDebian('firefox-esr', 'webkit2gtk-driver', 'xvfb')) {
    console.warn('Firefox or WebKit is missing: the journey through them is skipped.')
  }
}

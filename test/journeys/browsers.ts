import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from '@playwright/test'
import { WebSocket } from 'ws'

/** For each start and each request. Generous, and yet less than a journey has: so it can say which. */
const timeout = 60_000

/**
 * Ends a program, and all that it has started, once nobody holds his input any more: also when a
 * journey has failed, or the process that has started him was killed.
 */
const watchman = 'set -m; "$@" </dev/null 2>&1 & cat; kill "-$0" -- -$!; wait; rm -rf "$PWD"'

/** Starts a program in a home of its own. */
function start(command: string[], env = {}, signal = 'KILL') {
  const home = mkdtempSync(join(tmpdir(), 'journey-'))
  const child = spawn('bash', ['-c', watchman, signal, ...command], {
    cwd: home,
    // The language of build machines, which is none.
    env: { ...process.env, HOME: home, TMPDIR: home, LC_ALL: 'C.UTF-8', ...env },
    stdio: ['pipe', 'pipe', 'ignore'],
    // Ctrl+C is not for him.
    detached: true,
  })
  let said = ''
  child.stdout.on('data', (text) => (said += text))
  return {
    /** What it tells once it is ready. */
    async says(pattern: RegExp) {
      await expect.poll(() => said, { timeout }).toMatch(pattern)
      return pattern.exec(said)?.[1] ?? ''
    },
    async close() {
      child.stdin.end()
      await once(child, 'close')
    },
  }
}

/** Names the request that has failed or stayed unanswered. */
const answerTo = <T>(request: string, answer: Promise<T>) =>
  answer.catch((cause) => {
    throw new Error(`The browser does not answer ${request}.`, { cause })
  })

/** What both understand: the WebDriver standard in its new form, and in its old one. */
interface Driver {
  open: (url: string) => Promise<unknown>
  reload: () => Promise<unknown>
  evaluate: (expression: string) => Promise<unknown>
  act: (source: object) => Promise<unknown>
  close: () => Promise<unknown>
}

async function driveFirefox(): Promise<Driver> {
  const size = ['--width', '1366', '--height', '1100']
  const port = ['--remote-debugging-port', '0']
  const firefox = start(['firefox-esr', '--headless', '--profile', '.', ...port, ...size])
  const socket = new WebSocket(`${await firefox.says(/(ws:\S+)/)}/session`)
  await once(socket, 'open')
  const ask = async (method: string, params: object) => {
    socket.send(JSON.stringify({ id: 1, method, params }))
    const signal = AbortSignal.timeout(timeout)
    const [answer] = await answerTo(method, once(socket, 'message', { signal }))
    const { message, result } = JSON.parse(String(answer))
    if (message) throw new Error(message)
    return result
  }
  await ask('session.new', { capabilities: {} })
  const { contexts } = await ask('browsingContext.getTree', {})
  const { context } = contexts[0]
  return {
    open: (url) => ask('browsingContext.navigate', { context, url, wait: 'complete' }),
    reload: () => ask('browsingContext.reload', { context, wait: 'complete' }),
    async evaluate(expression) {
      const { result, exceptionDetails } = await ask('script.evaluate', {
        expression: `JSON.stringify([${expression}])`,
        target: { context },
        awaitPromise: false,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.text)
      return JSON.parse(result.value)[0]
    },
    act: (source) => ask('input.performActions', { context, actions: [source] }),
    close: firefox.close,
  }
}

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

async function driveWebkit(): Promise<Driver> {
  const screen = start(['Xvfb', '-displayfd', '1', '-screen', '0', '1366x1100x24'], {}, 'TERM')
  const display = `:${await screen.says(/^(\d+)\n/m)}`
  const port = await freePort()
  const webkit = start(['WebKitWebDriver', '-p', String(port)], {
    DISPLAY: display,
    DBUS_SESSION_BUS_ADDRESS: 'disabled:',
    LIBGL_ALWAYS_SOFTWARE: '1',
  })
  const ask = async (path: string, body?: object) => {
    const request = fetch(`http://127.0.0.1:${port}${path}`, {
      method: body && 'POST',
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(timeout),
    })
    const { value } = await (await answerTo(path, request)).json()
    if (value?.error) throw new Error(`${value.error}: ${value.message}`)
    return value
  }
  await expect(() => ask('/status')).toPass({ timeout })
  const { sessionId } = await ask('/session', { capabilities: {} })
  const post = (path: string, body = {}) => ask(`/session/${sessionId}/${path}`, body)
  await post('window/rect', { x: 0, y: 0, width: 1366, height: 1100 })
  return {
    open: (url) => post('url', { url }),
    reload: () => post('refresh'),
    evaluate: (expression) => post('execute/sync', { script: `return ${expression}`, args: [] }),
    act: (source) => post('actions', { actions: [source] }),
    async close() {
      await webkit.close()
      await screen.close()
    },
  }
}

/** A button or a field, by what the pilot reads beside it. */
function findControl(name: string) {
  // A dialog is in front of all else.
  const part = document.querySelector('[role=dialog]') ?? document
  const controls = part.querySelectorAll<HTMLInputElement>('button, input')
  const control = [...controls].find(({ ariaLabel, labels, innerText }) =>
    [ariaLabel, labels?.[0]?.innerText, innerText].some((text) => text?.trim() === name),
  )
  if (!control) throw new Error(`"${name}" is not there.`)
  return control
}

/** Where a control can be pressed. */
function findPlace(control: HTMLElement) {
  control.scrollIntoView({ block: 'center' })
  const { left, top, width, height } = control.getBoundingClientRect()
  const [x, y] = [Math.round(left + width / 2), Math.round(top + height / 2)]
  if (!control.contains(document.elementFromPoint(x, y))) throw new Error('It is covered.')
  if (control.closest('[role=dialog]')?.getAnimations().length) throw new Error('It moves.')
  return { x, y }
}

/** Drives a page as a pilot does: by what he reads, by mouse and keyboard. */
function withHands(driver: Driver) {
  const run = <T, V extends unknown[]>(job: (...values: V) => T, ...values: V) =>
    driver.evaluate(`(${job})(...${JSON.stringify(values)})`) as Promise<T>
  const on = <T>(name: string, job: (control: HTMLInputElement) => T) =>
    driver.evaluate(`(${job})((${findControl})(${JSON.stringify(name)}))`) as Promise<T>
  return {
    ...driver,
    /** Runs a function in the page; it knows nothing of what is around it here. */
    run,
    /** The same for the control with this name. */
    on,
    until: <V extends unknown[]>(test: (...values: V) => boolean, ...values: V) =>
      expect.poll(() => run(test, ...values), { timeout }).toBe(true),
    /** Waits until it can be pressed. */
    async press(name: string) {
      let place = {}
      await expect(async () => (place = await on(name, findPlace))).toPass({ timeout })
      const actions = [
        { type: 'pointerMove', ...place },
        { type: 'pointerDown', button: 0 },
      ]
      await driver.act({
        type: 'pointer',
        id: 'mouse',
        actions: [...actions, { type: 'pointerUp', button: 0 }],
      })
    },
    type: (text: string) =>
      driver.act({
        type: 'key',
        id: 'keys',
        actions: [...text].flatMap((value) => [
          { type: 'keyDown', value },
          { type: 'keyUp', value },
        ]),
      }),
  }
}

export const startFirefox = async () => withHands(await driveFirefox())
export const startWebkit = async () => withHands(await driveWebkit())

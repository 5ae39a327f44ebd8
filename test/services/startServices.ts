import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { accountRoutes } from './account'
import { buildRoutes } from './build'
import { cloudBuildRoutes } from './cloudBuilds'
import { mapRoutes } from './map'
import { preflightRoutes } from './preflight'
import { presetRoutes } from './presets'

export interface Heard {
  method: string
  /** With the prefix of the service: "/login/api/token". */
  path: string
  query: URLSearchParams
  headers: IncomingMessage['headers']
  body: string
}

export interface Answer {
  status?: number
  /** Text and bytes are sent as they are, anything else as JSON. */
  body?: unknown
  headers?: Record<string, string>
  /** In milliseconds. */
  delay?: number
  hangUp?: boolean
}

/**
 * What answers to "POST /login/api/token" and so on, whatever the query. Each star in the path stands
 * for a part of it, which the answer gets.
 */
export type Routes = Record<
  string,
  (request: Heard, ...parts: string[]) => Answer | Promise<Answer>
>

const openToAll = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
  'Access-Control-Expose-Headers': 'Content-Disposition',
}

/** What stands where a route has its stars; nothing when the request is for another. */
function starsOf(route: string, called: string): string[] | undefined {
  const wanted = route.split('/')
  const parts = called.split('/')
  const fits = wanted.every((part, i) => part === '*' || part === parts[i])
  if (!fits || wanted.length !== parts.length) return undefined
  return parts.filter((_, i) => wanted[i] === '*').map(decodeURIComponent)
}

/** How an answer's body leaves, and as what. */
function encode(body: unknown): [type: string, data: string | Uint8Array] {
  if (typeof body === 'string') return ['text/plain', body]
  if (body instanceof Uint8Array) return ['application/octet-stream', body]
  return ['application/json', JSON.stringify(body)]
}

const analytics: Routes = { 'POST /analytics/analytics/*': () => ({}) }

/**
 * The outside services of the application, on a port of their own: each has its prefix. They keep what
 * they hear, and give one answer after the other that a test has set by `next`.
 */
export async function startServices() {
  const routes = {
    ...analytics,
    ...accountRoutes(),
    ...cloudBuildRoutes(),
    ...buildRoutes,
    ...mapRoutes,
    ...preflightRoutes,
    ...presetRoutes,
  }
  const heard: Heard[] = []
  const scripted = new Map<string, Answer[]>()
  const allowedHeaders = ['Authorization', 'X-CFG-VER', 'Content-Type']

  async function answerTo(request: Heard): Promise<Answer> {
    const called = `${request.method} ${request.path}`
    const set = scripted.get(called)?.shift()
    if (set) return set
    for (const [route, answer] of Object.entries(routes)) {
      const parts = starsOf(route, called)
      if (parts) return answer(request, ...parts)
    }
    return { status: 404, body: `Nobody answers to ${called}.` }
  }

  async function serve(message: IncomingMessage, response: ServerResponse) {
    if (message.method === 'OPTIONS') {
      const allowed = { 'Access-Control-Allow-Headers': allowedHeaders.join(', ') }
      response.writeHead(204, { ...openToAll, ...allowed }).end()
      return
    }
    const chunks: Buffer[] = []
    for await (const chunk of message) chunks.push(chunk as Buffer)
    const { method = '', url = '', headers } = message
    const { pathname: path, searchParams: query } = new URL(url, 'http://localhost')
    const request = { method, path, query, headers, body: Buffer.concat(chunks).toString() }
    heard.push(request)
    const { status = 200, body = '', hangUp, delay, ...answer } = await answerTo(request)
    if (delay) await pause(delay)
    if (hangUp) {
      message.socket.destroy()
      return
    }
    const [type, data] = encode(body)
    response.writeHead(status, { ...openToAll, 'Content-Type': type, ...answer.headers })
    response.end(data)
  }

  const server = createServer((message, response) => void serve(message, response))
  await new Promise<void>((ready) => server.listen(0, 'localhost', ready))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    heard,
    /** Sets what the next requests to a route get: `next('POST /login/api/token', { status: 401 })`. */
    next(route: string, ...answers: Answer[]) {
      scripted.set(route, [...(scripted.get(route) ?? []), ...answers])
    },
    /** Lets pages send headers that only one service wants. */
    allowHeaders(...names: string[]) {
      allowedHeaders.push(...names)
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

export type Services = Awaited<ReturnType<typeof startServices>>

import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { accountRoutes } from './account'
import { buildRoutes } from './build'

export interface Heard {
  method: string
  /** With the prefix of the service: "/login/api/token". */
  path: string
  headers: IncomingMessage['headers']
  body: string
}

export interface Answer {
  status?: number
  /** A text is sent as it is, anything else as JSON. */
  body?: unknown
  headers?: Record<string, string>
  /** In milliseconds. */
  delay?: number
  hangUp?: boolean
}

/** What answers to "POST /login/api/token" and so on. A star in the path stands for one part of it. */
export type Routes = Record<string, (request: Heard, part: string) => Answer | Promise<Answer>>

const openToAll = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
  'Access-Control-Allow-Headers': 'Authorization, X-CFG-VER, Content-Type',
  'Access-Control-Expose-Headers': 'Content-Disposition',
}

const analytics: Routes = { 'POST /analytics/analytics/*': () => ({}) }

/**
 * The outside services of the application, on a port of their own: each has its prefix. They keep what
 * they hear, and give one answer after the other that a test has set by `next`.
 */
export async function startServices() {
  const routes = { ...analytics, ...accountRoutes(), ...buildRoutes }
  const heard: Heard[] = []
  const scripted = new Map<string, Answer[]>()

  async function answerTo(request: Heard): Promise<Answer> {
    const called = `${request.method} ${request.path}`
    const set = scripted.get(called)?.shift()
    if (set) return set
    for (const [route, answer] of Object.entries(routes)) {
      const match = new RegExp(`^${route.replace('*', '([^/]+)')}$`).exec(called)
      if (match) return answer(request, decodeURIComponent(match[1] ?? ''))
    }
    return { status: 404, body: `Nobody answers to ${called}.` }
  }

  async function serve(message: IncomingMessage, response: ServerResponse) {
    if (message.method === 'OPTIONS') {
      response.writeHead(204, openToAll).end()
      return
    }
    const chunks: Buffer[] = []
    for await (const chunk of message) chunks.push(chunk as Buffer)
    const { method = '', url: path = '', headers } = message
    const request = { method, path, headers, body: Buffer.concat(chunks).toString() }
    heard.push(request)
    const { status = 200, body = '', hangUp, delay, ...answer } = await answerTo(request)
    if (delay) await pause(delay)
    if (hangUp) {
      message.socket.destroy()
      return
    }
    const isText = typeof body === 'string'
    const type = isText ? 'text/plain' : 'application/json'
    response.writeHead(status, { ...openToAll, 'Content-Type': type, ...answer.headers })
    response.end(isText ? body : JSON.stringify(body))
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
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

export type Services = Awaited<ReturnType<typeof startServices>>

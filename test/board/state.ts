import { readdirSync } from 'node:fs'
import { type Fields, flatten } from './bytes'
import type { Board, Options } from './core'

/**
 * What the board does with a message. `false` refuses it, as firmware does that lacks it; an error
 * refuses it too and fails the test, since no board can make sense of such a request.
 */
export type Handler = (request: Uint8Array, board: Board) => Fields | Uint8Array | false

/** A command: what follows its name goes in, lines come out. What it throws becomes an error line. */
export type Command = (words: string, board: Board) => string[]

/** A setting as the command line knows it: numbers within the bytes of a reply. */
export interface Setting {
  in: number | string
  at: number
  size?: 1 | 2
  /** How many numbers in a row. */
  count?: number
  /** The words for 0, 1, 2 and so on, or else the lowest and the highest number. */
  allowed: readonly string[] | readonly [number, number]
}

/** What a file of the folder `messages` tells: `subject(api, options)`, with 47 for API 1.47. */
export interface Subject {
  /** By MSP code: the bytes of a reply, or what the board does. Other keys hold further bytes. */
  messages?: Record<string, Fields | Handler | false>
  settings?: Record<string, Setting>
  commands?: Record<string, Command>
}

function merge<Entry>(tables: (Record<string, Entry> | undefined)[]): Record<string, Entry> {
  const merged: Record<string, Entry> = {}
  for (const [name, entry] of tables.flatMap((table) => Object.entries(table ?? {}))) {
    if (name in merged) throw new Error(`Two files of test/board/messages define ${name}`)
    merged[name] = entry
  }
  return merged
}

/** Everything that the files of the folder `messages` know, for the board in question. */
export async function loadFirmware(options: Options) {
  const api = Number(options.api.split('.')[1])
  const files = readdirSync(`${import.meta.dirname}/messages`)
  const subjects: Subject[] = await Promise.all(
    files.map(async (file) => {
      const { subject } = await import(/* @vite-ignore */ `./messages/${file}`)
      return subject(api, options)
    }),
  )
  return {
    messages: merge(subjects.map(({ messages }) => messages)),
    settings: merge(subjects.map(({ settings }) => settings)),
    commands: merge(subjects.map(({ commands }) => commands)),
  }
}
export type Firmware = Awaited<ReturnType<typeof loadFirmware>>

type Memory = Record<string, Uint8Array>

/**
 * The bytes of every reply that is kept as such, by MSP code: once as the board works with them,
 * once as it finds them at its next start, and once as it found them at its last one: by those, it
 * drives its motors.
 */
export class Settings {
  live: Memory
  stored: Memory
  started: Memory
  private readonly factory: Memory = {}

  constructor(messages: Firmware['messages']) {
    for (const [code, entry] of Object.entries(messages)) {
      if (Array.isArray(entry)) this.factory[code] = Uint8Array.from(flatten(entry))
    }
    this.live = structuredClone(this.factory)
    this.stored = structuredClone(this.factory)
    this.started = structuredClone(this.factory)
  }

  save() {
    this.stored = structuredClone(this.live)
  }
  load() {
    this.live = structuredClone(this.stored)
    this.started = structuredClone(this.stored)
  }
  reset() {
    this.live = structuredClone(this.factory)
  }

  /** The bytes to read or change in place, by MSP code. */
  read(code: number | string): Uint8Array {
    return present(this.live, code)
  }
  /** A copy of what they were when the board was new. */
  asNew(code: number | string): Uint8Array {
    return present(this.factory, code).slice()
  }
}

function present(memory: Memory, code: number | string): Uint8Array {
  const bytes = memory[code]
  if (!bytes) throw new Error(`The board keeps nothing under ${code}`)
  return bytes
}

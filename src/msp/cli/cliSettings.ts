import {
  firstCliError,
  isConnectionClosedError,
  parseAllowedValues,
  parseCliValue,
  sendCliCommand,
} from './cliCommands'
import { noteChange } from '../board/memory'
import { MspCode } from '../protocol/codes'
import type { MspReply } from '../protocol/requestQueue'
import { repeatIfDamaged } from '../protocol/errors'
import { MSP } from '../protocol/MSP'
import { listItems } from './peripherals'

/**
 * Single settings of the board by the names that its command line gives them. They travel in MSP
 * messages of their own, or as "get" and "set" between the frames, which newer firmware hears.
 */

const encode = (text: string) => [...new TextEncoder().encode(text)]
const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes)
const payloadOf = ({ data }: MspReply) =>
  new Uint8Array(data.buffer, data.byteOffset, data.byteLength)

const trimmedLines = (text: string) => text.split('\n').map((line) => line.trim())

/** Nothing when the board refuses, or is no real one. */
async function ask(code: number, payload: number[]): Promise<Uint8Array | null> {
  const reply = await repeatIfDamaged(() => MSP.promise(code, payload))
  return reply && !reply.unsupported ? payloadOf(reply) : null
}

/** `null` when the board has no such setting. */
export async function getCliSetting(name: string): Promise<string | null> {
  const answer = await ask(MspCode.MSP2_CLI_SETTING, encode(name))
  return answer && parseCliValue(trimmedLines(decode(answer)), name)
}

/** Gives the value as the board has taken it. */
export async function setCliSetting(name: string, value: string | number): Promise<string> {
  const assignment = `${name} = ${value}`
  const takeBack = noteChange()
  const answer = await ask(MspCode.MSP2_CLI_SETTING, encode(assignment))
  if (!answer) {
    takeBack()
    throw new CliRefusal(`The flight controller refused ${assignment}`)
  }
  return parseCliValue(trimmedLines(decode(answer)), name) ?? String(value)
}

/** What a setting takes. */
export interface CliSettingInfo {
  type: string | null
  min: number | null
  max: number | null
  values: string[] | null
}

export function parseCliSettingInfo(text: string): CliSettingInfo {
  // Of two lines with the same name, the later counts.
  const lines = trimmedLines(text).reverse()
  const read = (name: string) => parseCliValue(lines, name)
  const readNumber = (name: string) => {
    const value = Number(read(name) ?? NaN)
    return Number.isFinite(value) ? value : null
  }
  const values = read('values')
  return {
    type: read('type'),
    min: readNumber('min'),
    max: readNumber('max'),
    values: values ? listItems(values) : null,
  }
}

/** `null` when the board has no such setting. */
export async function getCliSettingInfo(name: string): Promise<CliSettingInfo | null> {
  // The text comes in pieces of the board's choice, which may part a letter: so they stay bytes.
  const text: number[] = []
  let total: number
  do {
    const from = [text.length & 255, text.length >> 8]
    const answer = await ask(MspCode.MSP2_CLI_SETTING_INFO, [...encode(name), 0, ...from])
    if (!answer || answer.length < 2) return null
    const [low = 0, high = 0, ...piece] = answer
    if (piece.length === 0) break
    text.push(...piece)
    total = low + 256 * high
  } while (text.length < total)
  return text.length > 0 ? parseCliSettingInfo(decode(Uint8Array.from(text))) : null
}

/** "get" and "set" do no harm when they come twice, and an answer can be lost on the way. */
const sendTwice = (command: string) =>
  sendCliCommand(command).catch((error: unknown) => {
    if (isConnectionClosedError(error)) throw error
    return sendCliCommand(command)
  })

/** `null` when the board has no such setting, or does not answer. */
export async function readCliSetting(
  name: string,
): Promise<{ value: string; allowed: string[] | null } | null> {
  let lines: string[]
  try {
    lines = await sendTwice(`get ${name}`)
  } catch (error) {
    console.warn(`The setting ${name} could not be read:`, error)
    return null
  }
  const value = firstCliError(lines) === null ? parseCliValue(lines, name) : null
  return value === null ? null : { value, allowed: parseAllowedValues(lines) }
}

/** The board has heard a command, and goes on as before. */
export class CliRefusal extends Error {
  override name = 'CliRefusal'
}

/** Changes a setting. Fails with the line by which the board refuses. */
export async function runCliCommand(command: string): Promise<void> {
  const takeBack = noteChange()
  const refusal = firstCliError(await sendTwice(command))
  if (refusal === null) return
  takeBack()
  throw new CliRefusal(refusal)
}

/*
 * Runs the setting functions against a simulated board, once through messages of their own and
 * once through "get" and "set" lines. `connectMsp` sets up the board for each test; the tests then
 * change its answers, read back its requests or cut its cable. Warnings are caught in one shared
 * spy, emptied before each test, so that a test can also prove that none came.
 */
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import {
  getCliSetting,
  getCliSettingInfo,
  parseCliSettingInfo,
  readCliSetting,
  runCliCommand,
  setCliSetting,
} from './cliSettings'
import { MspCode } from '../protocol/codes'

const warn = vi.spyOn(console, 'warn').mockReturnValue()
beforeEach(() => warn.mockClear())

const bytes = (text: string, ...more: number[]) => [...Buffer.from(text), ...more]

it('reads, writes and describes a setting in messages', async () => {
  const board = await connectMsp({ api: '1.49' })
  expect(await getCliSetting('dronecan_enabled')).toBe('ON')
  expect(await setCliSetting('dronecan_device', 2)).toBe('2')
  expect(await getCliSetting('dronecan_device')).toBe('2')
  await expect(setCliSetting('dronecan_device', 9)).rejects.toThrow(
    'The flight controller refused dronecan_device = 9',
  )
  expect(await getCliSetting('unheard_of')).toBeNull()
  expect(await getCliSettingInfo('unheard_of')).toBeNull()
  expect(warn).not.toHaveBeenCalled()

  // Forgets the requests so far, so that the comparison below sees just those for the description.
  board.requests.length = 0
  const info = { type: 'INT16', min: 1, max: 2, values: null }
  expect(await getCliSettingInfo('dronecan_device')).toEqual(info)
  // Each request is the name, a zero, and the offset in two bytes, low byte first. The second
  // starts at 24 because the first answer brought 24 bytes of text.
  expect(board.requests.map(({ payload }) => [...payload])).toEqual([
    bytes('dronecan_device', 0, 0, 0),
    bytes('dronecan_device', 0, 24, 0),
  ])
})

// A name has to match as a whole: `gps_baud` is no answer for `gps`. Where no value is found,
// reading gives `null`, but writing falls back to the value that was sent, as text.
it.each([
  { answer: 'a = 1\r\n gps\t=  x = y \r\n', read: 'x = y', written: 'x = y' },
  { answer: 'gps_baud = 9600', read: null, written: '5' },
  { answer: '', read: null, written: '5' },
])('finds the value in "$answer"', async ({ answer, read, written }) => {
  const board = await connectMsp()
  board.settings.live[MspCode.MSP2_CLI_SETTING] = Buffer.from(answer)
  expect(await getCliSetting('gps')).toBe(read)
  expect(await setCliSetting('gps', 5)).toBe(written)
})

it('puts a description together, whatever the board cuts it into', async () => {
  const board = await connectMsp()
  const text = Buffer.from('type = GRÖSSE\nmax = 4')
  const answerFrom = (size: number) => {
    board.firmware.messages[MspCode.MSP2_CLI_SETTING_INFO] = (request) => {
      // The low byte of the offset is enough here, as the text has 22 bytes.
      const from = request.at(-2) ?? 0
      return [text.length, 0, ...text.subarray(from, from + size)]
    }
  }
  answerFrom(10) // between the two bytes of the Ö
  expect(await getCliSettingInfo('x')).toMatchObject({ type: 'GRÖSSE', max: 4 })
  // An empty piece ends the loop, which would otherwise ask for the same offset forever.
  answerFrom(0)
  expect(await getCliSettingInfo('x')).toBeNull()
})

it('reads what a description says', () => {
  // The later `max` wins, and "many" is no number, so it gives `null` and not the 1 before it.
  const text = 'a line\ntype=LOOKUP\nmin\nmin =\nmax = 1\nmax = many\nvalues = OFF , ON,'
  expect(parseCliSettingInfo(text)).toEqual({
    type: 'LOOKUP',
    min: 0,
    max: null,
    values: ['OFF', 'ON'],
  })
  expect(parseCliSettingInfo('values =')).toEqual({
    type: null,
    min: null,
    max: null,
    values: null,
  })
})

it('reads and writes by command line', async () => {
  const board = await connectMsp({ api: '1.49' })
  await runCliCommand('set vtx_type = TRAMP')
  expect(await readCliSetting('vtx_type')).toEqual({
    value: 'TRAMP',
    allowed: ['NONE', 'SMARTAUDIO', 'TRAMP', 'MSP'],
  })
  expect(await readCliSetting('unheard_of')).toBeNull()
  await expect(runCliCommand('set vtx_type = X')).rejects.toThrow(/^###ERROR: set/)
  expect(warn).not.toHaveBeenCalled()

  // A closed connection is not tried a second time. Reading turns the failure into a warning and
  // `null`, while a command passes it on to its caller.
  board.cable.connected = false
  expect(await readCliSetting('vtx_type')).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  await expect(runCliCommand('set vtx_type = MSP')).rejects.toThrow('Serial connection closed')
})

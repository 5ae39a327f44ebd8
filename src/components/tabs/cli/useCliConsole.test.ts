// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { serial } from '@/connection/serial'
import { useConnectionStore } from '@/shell/connection'
import { useCliConsole } from './useCliConsole'

vi.mock('./cliOutput', () => ({ createCliOutput: () => ({ write() {} }) }))

it('sends a command that the board is still completing as the board completes it', async () => {
  const sent: string[] = []
  vi.spyOn(serial, 'send').mockImplementation(async (bytes) => {
    sent.push(new TextDecoder().decode(bytes))
    return { bytesSent: bytes.byteLength }
  })
  const cli = useCliConsole()
  useConnectionStore().cliValid = true
  cli.commandInput.value = 'sav'
  for (const key of ['Tab', 'Enter'])
    cli.handleCommandKeyDown(new KeyboardEvent('keydown', { key }))
  await vi.waitFor(() => expect(sent).toEqual(['sav\t']))
  cli.read(new TextEncoder().encode('save '))
  // Its line holds a blank more.
  await vi.waitFor(() => expect(sent).toEqual(['sav\t', '\x7f\n']))
})

// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { useConnectionStore } from '@/shell/connection'
import type { EmulatorPage } from './emulatorPage'
import { openEmulatorWindow } from './emulatorWindow'

it('gives the sticks of one craft to no other', () => {
  const close = vi.fn()
  // Has only the members that openEmulatorWindow uses. It puts setRawRx on this object, and the
  // test calls that as the page would.
  const emulator = { closed: false, focus() {}, close } as unknown as EmulatorPage
  const open = vi.spyOn(window, 'open').mockReturnValue(emulator)
  const connect = () => {
    // A new object for each connection: the window stays tied to the one it was opened for, so it
    // gets false although a craft is connected again.
    useConnectionStore().link = { is: 'CONNECTED' }
  }
  connect()
  openEmulatorWindow()
  expect(emulator.setRawRx?.([1500])).toBe(true)
  useConnectionStore().link.is = 'IDLE'
  connect()
  expect(emulator.setRawRx?.([1500])).toBe(false)
  // It closes itself, and a window of the same name would go with it.
  open.mockImplementation(() => (expect(close).toHaveBeenCalled(), emulator))
  openEmulatorWindow()
  expect(emulator.setRawRx?.([1500])).toBe(true)
})

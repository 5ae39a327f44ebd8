// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { forgetLink, startLink } from '@/msp/session/boardLink'
import { useConnectionStore } from '@/shell/connection'
import type { EmulatorPage } from './emulatorPage'
import { openEmulatorWindow } from './emulatorWindow'

it('gives the sticks of one craft to no other', () => {
  const emulator = { closed: false, focus() {} } as EmulatorPage
  vi.spyOn(window, 'open').mockReturnValue(emulator)
  const connect = () => {
    startLink()
    useConnectionStore().connectionValid = true
  }
  connect()
  openEmulatorWindow()
  expect(emulator.setRawRx?.([1500])).toBe(true)
  forgetLink()
  connect()
  expect(emulator.setRawRx?.([1500])).toBe(false)
  openEmulatorWindow()
  expect(emulator.setRawRx?.([1500])).toBe(true)
})

/**
 * The application's whole session with a board, from the socket to the tabs, without a browser. Tests
 * put their own tabs in the place of `@/shell/tabs/components`.
 */

import { vi } from 'vitest'
import { createBoard } from './core'
import type { Board, Options } from './core'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { registerTabAdapter, tabViewState } from '@/shell/tabs/view'

/** The board at the other end of every address, for as long as it is plugged in. */
export let board: Board
export async function plug(options: Partial<Options> = {}): Promise<Board> {
  return (board = await createBoard(options))
}

const sockets = new Set<BoardSocket>()
class BoardSocket extends EventTarget {
  static readonly OPEN = 1
  readyState = 0

  constructor() {
    super()
    sockets.add(this)
    setTimeout(() => {
      if (!board.plugged) return this.close()
      this.readyState = BoardSocket.OPEN
      board.connect({
        send: (bytes) =>
          this.dispatchEvent(new MessageEvent('message', { data: Uint8Array.from(bytes).buffer })),
        close: () => this.close(),
      })
      this.dispatchEvent(new Event('open'))
    })
  }
  send(bytes: Uint8Array) {
    if (this.readyState === BoardSocket.OPEN) queueMicrotask(() => board.receive(bytes))
  }
  close() {
    if (this.readyState === 3) return
    this.readyState = 3
    setTimeout(() => this.dispatchEvent(new Event('close')))
  }
}
vi.stubGlobal('WebSocket', BoardSocket)

/** The board stays on its battery. */
export const cutLink = () => sockets.forEach((socket) => socket.close())

const { DeviceHandler } = await import('@/connection/deviceHandler')
const { connectDisconnect, initializeSerialBackend } = await import('@/msp/session/serialBackend')

vi.useFakeTimers()
initializeSerialBackend()

/** Lets time pass; new tabs are mounted as soon as they show. */
export async function wait(milliseconds: number): Promise<void> {
  const navigation = useNavigationStore()
  for (let passed = 0; passed < milliseconds; passed += 10) {
    await vi.advanceTimersByTimeAsync(10)
    if (navigation.tabSwitchInProgress && tabViewState.activeTabName) registerTabAdapter({})
  }
}

export async function connect(options: Partial<Options> = {}): Promise<void> {
  await plug(options)
  DeviceHandler.devicePicker.selectedDevice = 'manual'
  DeviceHandler.devicePicker.portOverride = 'ws://board'
  connectDisconnect()
  await wait(300)
}

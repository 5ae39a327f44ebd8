/** Devices with boards behind them, in the place of the browser's own. */

import { BluetoothTransport } from '@/connection/bluetoothTransport'
import type { Link } from '@/connection/link'
import type { Board } from './core'

/** USB ports never need what a module does more: stay open while their board restarts. */
class TestDevices extends BluetoothTransport {
  readonly logHead = '[TEST]'
  protected readonly staysListed: boolean = true
  private readonly boards = new Map<string, Board>()
  private board?: Board

  /** Also for one that is there again, perhaps under another path. */
  plugIn(path: string, board: Board, productId = 22336): void {
    this.boards.set(path, board)
    this.addDevice({ path, displayName: 'STM', vendorId: 1155, productId })
  }
  pull(path: string): void {
    this.removeDevice(path)
  }
  cut(): void {
    this.lost()
  }

  protected async open(link: Link, path: string): Promise<boolean> {
    const board = this.find(path) && this.boards.get(path)
    if (!board?.plugged) return false
    const isOpen = () => link === this.link && !link.closed
    board.connect({
      send: (bytes) => isOpen() && this.dispatch('receive', Uint8Array.from(bytes)),
      close: () => isOpen() && this.lost(),
    })
    this.board = board
    const leave = () => this.link || this.pull(path)
    if (!this.staysListed) link.whenClosed(() => void setTimeout(leave, 20))
    return true
  }
  protected async write(bytes: Uint8Array): Promise<void> {
    const { board } = this
    queueMicrotask(() => board?.receive(bytes))
  }
}

export class BrowserSerial extends TestDevices {}

/** Modules leave the list as their link closes, and are to be chosen anew. */
export class BrowserBluetooth extends TestDevices {
  protected override readonly staysListed = false
}

/** Two windows of one browser, each with the whole session and the same devices. */

import * as pinia from 'pinia'
import { vi } from 'vitest'
import type { BrowserBluetooth, BrowserSerial } from './devices'

// `doMock` affects only imports that come after it, so these stand before the first `openWindow`.
vi.doMock('@/connection/transports/browserSerial', () => import('./devices'))
vi.doMock('@/connection/transports/browserBluetooth', () => import('./devices'))
vi.doMock('@/shell/tabs/components', () => {
  const load = () => Promise.resolve({ default: {} })
  return { tabComponents: { landing: load, setup: load, cli: load, firmware_flasher: load } }
})

let isHidden = false
vi.spyOn(document, 'hidden', 'get').mockImplementation(() => isHidden)

/** The pilot turns to something else, or back. */
export function lookAway(): void {
  isHidden = !isHidden
  document.dispatchEvent(new Event('visibilitychange'))
}

/** By which the windows tell each other what they use. */
const held = new Set<{ name: string }>()
/**
 * The tail of the queue of exclusive requests.
 */
let decided: Promise<unknown> = Promise.resolve()
const locks = {
  query: async () => ({ held: [...held] }),
  // Takes a callback alone, or options and then a callback. Having options at all is what makes a
  // request shared here; their content is not looked at.
  async request(name: string, ...given: unknown[]) {
    const hold = async () => {
      // A new object for each request, so two holders of one name both count and each removes only
      // its own entry.
      const lock = { name }
      held.add(lock)
      // The lock is held until the callback's promise settles; one that stays pending keeps it.
      await (given.at(-1) as () => Promise<unknown>)()
      held.delete(lock)
    }
    const isShared = given.length > 1
    // An exclusive request starts once the one before it has let go, whatever their names. Shared
    // ones neither wait nor hold up the queue.
    return isShared ? hold() : (decided = decided.then(hold))
  },
}
Object.assign(navigator, { locks })

/** The application once more, as another window of the same browser has it. */
async function openWindow() {
  // Empties the module cache, so the imports below run anew. Without it, both windows would share
  // one state.
  vi.resetModules()
  const stores = pinia.createPinia()
  vi.doMock('pinia', () => ({
    ...pinia,
    createPinia: () => stores,
    defineStore(...store: Parameters<typeof pinia.defineStore>) {
      const use = pinia.defineStore(...store)
      // Binds the store to this window's pinia and ignores any other that is passed. Otherwise a
      // store would follow whichever pinia was active last, perhaps the other window's.
      return () => use(stores)
    },
  }))
  await import('@/shell/storeRoot')
  const session = await import('./session')
  const { serial } = await import('@/connection/serial')
  const { DeviceHandler } = await import('@/connection/deviceHandler')
  Object.assign(DeviceHandler, { showSerialOption: true, showBluetoothOption: true })
  return {
    ...session,
    ...(await import('@/msp/session/boardLink')),
    ...(await import('@/msp/session/reboot')),
    ...(await import('@/msp/session/serialBackend')),
    ...(await import('@/msp/board/memory')),
    ...(await import('@/flasher/boardDetector')),
    ...(await import('@/shell/tabs/switchTab')),
    ...(await import('@/shell/tabs/view')),
    connection: (await import('@/shell/connection')).useConnectionStore(),
    lifecycle: (await import('@/shell/connection')).getConnectionLifecycle(),
    dialogs: (await import('@/shell/dialogs/store')).useDialogStore(),
    log: (await import('@/shell/log/store')).useLogStore(),
    navigation: (await import('@/shell/tabs/navigation')).useNavigationStore(),
    DeviceHandler,
    serial,
    usb: serial._protocols.serial as unknown as BrowserSerial,
    bluetooth: serial._protocols.bluetooth as unknown as BrowserBluetooth,
  }
}
export type Window = Awaited<ReturnType<typeof openWindow>>
/**
 * One after the other, since both change the same module cache and mocks. The second session's
 * `WebSocket` stub replaces the first's.
 */
export const windows = [await openWindow(), await openWindow()] as const

/** Boards behind an address are all the last window's. */
export const { plug } = windows[1]
export async function wait(milliseconds: number) {
  // The windows share one fake clock, so two waits of 10 make a round of 20: 100 takes five
  // rounds, and 30 is rounded up to 40.
  for (let passed = 0; passed < milliseconds; passed += 20)
    for (const window of windows) await window.wait(10)
}

import { watch } from 'vue'
import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceRecord } from '@/connection/transport'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { getConfig, setConfig } from '@/shell/settings'
import { randomUuid } from '@/shell/utilities'

/**
 * A board belongs to one window, though its device shows in all of them, and some systems let each open it.
 * They tell each other by locks of the browser, which end with their window.
 */

const onItsWay = 'dravolinex-board-on-its-way'
const inUse = 'dravolinex-board-in-use'
const ownWindow = randomUuid()

// Pages served over plain http have no locks, but then they have no devices that appear, either. Where no
// page may store anything, the browser refuses each of them: the pilot then connects without.
const locks = () => globalThis.navigator.locks as LockManager | undefined
const onRefusal = (error: unknown) => console.warn('The other windows cannot be asked:', error)

/** Gives what ends the claim. */
function claim(what: string): () => void {
  let release = () => {}
  const end = new Promise<void>((resolve) => (release = resolve))
  locks()
    ?.request(what, { mode: 'shared' }, () => end)
    .catch(onRefusal)
  return release
}

/** What the other windows claim of this kind. */
async function claimsOfOthers(kind: string): Promise<string[]> {
  const { held = [] } = (await locks()?.query().catch(onRefusal)) ?? {}
  const names = held.map(({ name = '' }) => name)
  return names.filter((name) => name.startsWith(kind) && !name.includes(ownWindow))
}

/** Tells the other windows while this one wants the board that appears, until it does not or its caller ends. */
export function claimBoardsWhile(isWanted: () => boolean): void {
  watch(
    isWanted,
    (isClaimed, _, onCleanup) => {
      if (isClaimed) onCleanup(claim(`${onItsWay} ${ownWindow}`))
    },
    { flush: 'sync' },
  )
}

type Ids = Pick<DeviceRecord, 'vendorId' | 'productId'>

/** By what every window knows a device. Two of one make look alike. */
function nameOf(path: string, device: Ids | undefined = DeviceHandler.findDevice(path)): string {
  if (path === 'manual') return DeviceHandler.devicePicker.portOverride
  const { vendorId, productId } = device ?? {}
  return path.startsWith('serial') ? `${vendorId}:${productId}` : path
}

/** Tells the other windows that this one uses a device. Gives what ends that. */
export function claimDevice(path: string): () => void {
  // Each window has a demo board of its own.
  if (path === 'virtual') return () => {}
  setConfig({ boardTakenAt: Date.now() })
  return claim(`${inUse} ${randomUuid()} ${ownWindow} ${nameOf(path)}`)
}

/** The same for the selected device, while it is linked and then while its board is awaited. */
export function claimDeviceWhile(isLinked: () => boolean, isAwaited: () => boolean): void {
  let release = () => {}
  watch(
    [isLinked, isAwaited],
    ([isUsed, isWanted], [wasUsed]) => {
      if (isUsed ? wasUsed : isWanted) return
      release()
      if (isUsed) release = claimDevice(DeviceHandler.devicePicker.selectedDevice)
    },
    { flush: 'sync' },
  )
}

/** The claims of other windows on what may be this device. */
async function claimsOn(path: string, device?: Ids): Promise<string[]> {
  const name = nameOf(path, device)
  return (await claimsOfOthers(inUse)).filter((each) => each.endsWith(` ${name}`))
}

/**
 * Connects to the selected device, which has appeared at that time, unless another window wants it, or one
 * has had it since. Only one window decides at a time.
 */
export async function connectIfFree(appearedAt: number, connect: () => void): Promise<void> {
  const decide = async () => {
    const { selectedDevice } = DeviceHandler.devicePicker
    const claims = [...(await claimsOfOthers(onItsWay)), ...(await claimsOn(selectedDevice))]
    const { boardTakenAt } = getConfig('boardTakenAt', 0)
    // A clock may have been set back since.
    const isTaken = appearedAt <= boardTakenAt && boardTakenAt <= Date.now()
    if (claims.length === 0 && !isTaken) connect()
  }
  await (locks()?.request('dravolinex-connect', decide).catch(decide) ?? decide())
}

const allowed = new Set<string>()

/**
 * Asks the pilot before this window takes a device that another one may use, once for each such use. One
 * that may be away just now is given with its ids.
 */
export async function confirmDevice(path: string, device?: Ids): Promise<boolean> {
  const claims = (await claimsOn(path, device)).filter((each) => !allowed.has(each))
  if (claims.length === 0) return true
  const isSure = await useDialog().showYesNo(t('boardInUseTitle'), i18n.getMessage('boardInUse'), {
    yesText: t('boardInUseConnect'),
    noText: t('cancel'),
  })
  if (isSure) for (const each of claims) allowed.add(each)
  return isSure
}

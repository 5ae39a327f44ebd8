import { shallowRef, watch } from 'vue'
import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import type { DeviceRecord } from '@/connection/transport'
import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { pause } from '@/shell/pause'
import { getConfig, setConfig } from '@/shell/settings'
import { randomUuid } from '@/shell/utilities'
import { useFlightControllerStore } from '../board/flightController'

/**
 * A board belongs to one window, though its device shows in all of them, and some systems let each open it.
 * They tell each other by locks of the browser, which end with their window.
 */

const onItsWay = 'dravolinex-board-on-its-way'
const inUse = 'dravolinex-board-in-use'
const atWork = 'dravolinex-board-at-work'
const atPlace = 'dravolinex-board-at-place'
const ownWindow = randomUuid()

// Pages served over plain http have no locks, but then they have no devices that appear, either. Where no
// page may store anything, the browser refuses each of them: the pilot then connects without.
const locks = () => globalThis.navigator.locks as LockManager | undefined
const onRefusal = (error: unknown) => console.warn('The other windows cannot be asked:', error)

/** Gives what ends the claim. */
function claim(kind: string, name: string): () => void {
  let release = () => {}
  const end = new Promise<void>((resolve) => (release = resolve))
  locks()
    ?.request(`${kind} ${randomUuid()} ${ownWindow} ${name}`, { mode: 'shared' }, () => end)
    .catch(onRefusal)
  return release
}

/** Claims what has this name, until there is none or its caller ends. */
function claimWhile(kind: string, name: () => string | false | undefined): void {
  watch(
    name,
    (claimed, _, onCleanup) => {
      if (claimed) onCleanup(claim(kind, claimed))
    },
    { flush: 'sync' },
  )
}

/** What the other windows claim of this kind. */
async function claimsOfOthers(kind: string): Promise<string[]> {
  const { held = [] } = (await locks()?.query().catch(onRefusal)) ?? {}
  const names = held.map(({ name = '' }) => name)
  return names.filter((name) => name.startsWith(kind) && !name.includes(ownWindow))
}

/** For a window that wants whatever board appears now. */
export const claimBoardsWhile = (isWanted: () => boolean): void =>
  claimWhile(onItsWay, () => isWanted() && 'any')

type Ids = Pick<DeviceRecord, 'vendorId' | 'productId'>

/** By what every window knows a device. Two of one make look alike; each window has its own demo board. */
function nameOf(path = '', device?: Ids): string {
  if (path === 'virtual') return ''
  return path.startsWith('serial') ? `${device?.vendorId}:${device?.productId}` : path
}

/** A window that nobody sees now may have seen a board appear, and would connect to it later. */
const noteTaken = () => setConfig({ boardTakenAt: Date.now() })

/** Tells the other windows that this one uses a device. Gives what ends that. */
export function claimDevice(path: string): () => void {
  noteTaken()
  return claim(inUse, nameOf(path, DeviceHandler.findDevice(path)))
}

/** Tells them which boards are this one's, for as long as it runs. */
export function claimBoards(): void {
  const connection = useConnectionStore()
  const linked = () => nameOf(connection.link.path, connection.link.device)
  const away = () => {
    const device = connection.away?.device
    return device ? nameOf(device.path, device) : linked()
  }
  const isAwaited = () => connection.away?.is === 'awaited'
  const isMissed = () => connection.away?.is === 'missed'
  const isLeft = () => connection.away?.is === 'left'

  serial.on('addedDevice', ({ path }) => {
    appeared.value = [...appeared.value.filter((other) => other !== path), path]
    getConnectionLifecycle().deviceAppeared(path)
  })
  claimBoardsWhile(() => connection.flashingInProgress || isAwaited())
  claimWhile(inUse, () => (connection.isBusy ? linked() : (isAwaited() || isMissed()) && away()))
  // Another window may miss its own one, which looks alike.
  claimWhile(
    atPlace,
    () => connection.isBusy && connection.link.device && placeOf(connection.link.device),
  )
  // The pilot may work with another one by now.
  claimWhile(inUse, () => isLeft() && away())
  claimWhile(atWork, () => {
    const isAtWork = !hasEnded(connection.link) && !connection.virtualMode
    return isAtWork && useFlightControllerStore().config.deviceIdentifier
  })
  watch(
    () => connection.flashingInProgress,
    (isFlashing, _, onCleanup) => {
      if (isFlashing) onCleanup(claimDevice(DeviceHandler.selectedPath))
    },
    { flush: 'sync' },
  )
  watch(
    [() => connection.isBusy && linked() !== '', isLeft],
    ([isUsed, isLeftNow], [wasUsed, wasLeft]) => {
      if ((isUsed && !wasUsed) || (wasLeft && !isLeftNow)) noteTaken()
    },
    { flush: 'sync' },
  )
}

/** The claims of other windows on what may be this device. */
async function claimsOn(path: string, device: Ids | undefined = DeviceHandler.findDevice(path)) {
  const name = nameOf(path, device)
  return (await claimsOfOthers(inUse)).filter((each) => each.endsWith(` ${name}`))
}

/** The paths of devices in the order in which they have appeared since this window was opened. */
const appeared = shallowRef<string[]>([])

/**
 * Which one a device is of all that look alike, the oldest first: its path may be another one in each window,
 * but they have all seen it appear after the same ones.
 */
function placeOf({ path, ...ids }: Pick<DeviceRecord, 'path'> & Ids): string {
  const name = nameOf(path, ids)
  const alike = DeviceHandler.currentSerialPorts
    .filter((other) => nameOf(other.path, other) === name)
    .map((other) => other.path)
    .sort((a, b) => appeared.value.indexOf(a) - appeared.value.indexOf(b))
  return `${alike.indexOf(path)} ${name}`
}

/** Where the craft may be whose link was lost a moment ago: not where another window has its own one. */
async function findMissed(device: DeviceDescription): Promise<string | undefined> {
  const { link } = useConnectionStore()
  // Most likely, another program has it open.
  const refused = link.is === 'FAILED' ? link.path : undefined
  const taken = await claimsOfOthers(atPlace)
  const free = DeviceHandler.findLikeDevices(device).find(
    (other) =>
      other.path !== refused &&
      !device.others.includes(other.path) &&
      !taken.some((each) => each.endsWith(` ${placeOf(other)}`)),
  )
  return free?.path ?? refused
}

/** Whether another window works with the board of this number. */
export const isSharedBoard = async (number: string): Promise<boolean> =>
  (await claimsOfOthers(atWork)).some((each) => each.endsWith(` ${number}`))

/** Only one window decides at a time, and none while another one waits for a board. */
export async function decideAlone(decide: () => Promise<void>): Promise<void> {
  const decideIfFree = async () => {
    if ((await claimsOfOthers(onItsWay)).length === 0) await decide()
  }
  await (locks()?.request('dravolinex-connect', decideIfFree).catch(decideIfFree) ?? decideIfFree())
}

/**
 * Connects to the selected device, which has appeared at that time, unless another window uses it, or has
 * since.
 */
export const connectIfFree = (appearedAt: number, connect: () => void): Promise<void> =>
  decideAlone(async () => {
    const claims = await claimsOn(DeviceHandler.selectedPath)
    const { boardTakenAt } = getConfig('boardTakenAt', 0)
    // A clock may have been set back since.
    const isTaken = appearedAt <= boardTakenAt && boardTakenAt <= Date.now()
    if (claims.length === 0 && !isTaken) connect()
  })

/**
 * Connects to what may be the craft whose link was lost a moment ago. No other window tries one until this one
 * has told its number.
 */
export const connectToMissed = (connect: (path: string) => void): Promise<void> =>
  decideAlone(async () => {
    const connection = useConnectionStore()
    const { away } = connection
    const isTried = () => connection.isBusy && !useFlightControllerStore().config.deviceIdentifier
    if (away?.is !== 'missed' || !away.device || connection.isBusy) return
    const path = await findMissed(away.device)
    if (!path || connection.away !== away) return
    connect(path)
    while (connection.away === away && isTried()) await pause(50)
    // Its port is still closing.
    if (!connection.isBusy) await pause(200)
  })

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

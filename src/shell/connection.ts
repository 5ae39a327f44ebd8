import { defineStore } from 'pinia'
import { computed, reactive, ref } from 'vue'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { fromAbove } from './fromAbove'
import { pause } from './pause'
import { vm } from './vm'

/**
 * The state of the one link to a board, as the whole application sees it: two records, `link` and `away` of
 * the store. Only the lifecycle changes them, by what has happened; all else is worked out from them.
 */

export const ConnectionPhase = {
  IDLE: 'IDLE',
  CONNECTING: 'CONNECTING',
  HANDSHAKING: 'HANDSHAKING',
  CONNECTED: 'CONNECTED',
  CLI: 'CLI',
  REBOOTING: 'REBOOTING',
  RECONNECTING: 'RECONNECTING',
  FLASHING: 'FLASHING',
  FAILED: 'FAILED',
} as const
export type ConnectionPhase = keyof typeof ConnectionPhase

/** Each attempt to connect makes a new one. */
export interface BoardLink {
  is: Exclude<ConnectionPhase, 'RECONNECTING' | 'FLASHING'>
  /** The path of its device, or the address. */
  path?: string
  /** By which the board is known again after a restart; an address has none. */
  device?: DeviceDescription
  /** It was the application's own idea. */
  isAutomatic?: boolean
  /** The pilot ends it, or has. */
  isLeft?: boolean
}

/** What came of the wait for a board that did not come back by itself. */
export type RebootOutcome = 'lost' | 'unwatched' | 'dropped'

/** A board that is not there. */
export interface BoardAway {
  /**
   * It restarts, and is awaited. Or it did not come back: it stays away (`lost`), the pilot is to connect by
   * hand (`unwatched`), or its Bluetooth module has dropped the link, and only he can choose it again
   * (`dropped`). Or its link was lost a moment ago (`missed`), the pilot has left it as it restarts (`left`),
   * or it was sent to be something else than a flight controller (`sent`).
   */
  is: 'awaited' | RebootOutcome | 'missed' | 'left' | 'sent'
  device?: DeviceDescription
  since: number
  forMs: number
  /** One a second: a page that sleeps, as on a locked phone, does not look. */
  looks: number
}

const linkedPhases: ConnectionPhase[] = ['HANDSHAKING', 'CONNECTED', 'CLI', 'REBOOTING']

/** For whoever has waited for something: whether his link matters no more. */
export const hasEnded = ({ is, isLeft }: BoardLink): boolean =>
  isLeft === true || !linkedPhases.includes(is)

/** Held by a feature that needs the link for itself; nobody connects or changes tabs meanwhile. */
export const ConnectLock = reactive({ locked: false })

export const useConnectionStore = defineStore('connection', () => {
  const link = ref<BoardLink>({ is: 'IDLE' })
  const away = ref<BoardAway>()
  const pathIf = (isTrue: boolean) => (isTrue && link.value.path) || false
  const connectingTo = computed(() => pathIf(link.value.is === 'CONNECTING'))
  const isLinked = computed(() => linkedPhases.includes(link.value.is))
  const connectedTo = computed(() => pathIf(isLinked.value))
  const liveDataPaused = ref(false)
  return {
    link,
    away,
    connectingTo,
    connectedTo,
    isLinked,
    /** From the start of an attempt to connect until the link is closed again. */
    isBusy: computed(() => isLinked.value || link.value.is === 'CONNECTING'),
    connectionValid: computed(() => ['CONNECTED', 'CLI'].includes(link.value.is)),
    virtualMode: computed(() => connectedTo.value === 'virtual'),
    connectLock: computed<boolean>({
      get: () => ConnectLock.locked,
      set: (locked) => (ConnectLock.locked = Boolean(locked)),
    }),
    flashingInProgress: ref(false),
    bootloaderRebootMode: ref(0),
    virtualApiVersion: ref('0.0.1'),
    cliActive: ref(false),
    cliValid: ref(false),
    selectedDevice: computed(() => vm.DeviceHandler?.devicePicker.selectedDevice),
    packetErrors: ref(0),
    liveDataPaused,
    pauseLiveData: () => {
      liveDataPaused.value = true
    },
    resumeLiveData: () => {
      liveDataPaused.value = false
    },
    clearMspQueue: () => fromAbove.cancelRequests(),
  }
})

interface AttemptOptions {
  device?: DeviceDescription
  automatic?: boolean
}

function setAway(is: BoardAway['is'], forMs: number, device?: DeviceDescription) {
  const connection = useConnectionStore()
  connection.away = { is, device, since: Date.now(), forMs, looks: 0 }
}

/** For what is over after that time. */
function setAwayFor(is: 'missed' | 'left' | 'sent', forMs: number, device?: DeviceDescription) {
  setAway(is, forMs, device)
  const connection = useConnectionStore()
  const { away } = connection
  void pause(forMs).then(() => {
    if (connection.away === away) connection.away = undefined
  })
}

/** For a link that takes the place of whatever was. A board that the pilot has left may still appear. */
function forgetAway() {
  const connection = useConnectionStore()
  const { link, away } = connection
  if (away?.is !== 'left' || away.device?.path === link.path) connection.away = undefined
}

const awaited = () => {
  const { away } = useConnectionStore()
  return away?.is === 'awaited' ? away : undefined
}
const missed = () => {
  const { away } = useConnectionStore()
  return away?.is === 'missed' ? away : undefined
}

const lifecycle = {
  get state(): ConnectionPhase {
    const { link, isLinked, flashingInProgress } = useConnectionStore()
    if (flashingInProgress) return 'FLASHING'
    if (link.isLeft) return 'IDLE'
    if (!awaited()) return link.is
    if (!isLinked) return 'RECONNECTING'
    return link.is === 'HANDSHAKING' ? 'HANDSHAKING' : 'REBOOTING'
  },
  get isFlashing() {
    return this.state === 'FLASHING'
  },
  get isReconnecting() {
    return ['CONNECTING', 'HANDSHAKING', 'REBOOTING', 'RECONNECTING'].includes(this.state)
  },
  /** A failed automatic attempt is nothing that the pilot asked for. */
  get failureIsUserFacing() {
    return !useConnectionStore().link.isAutomatic || this.linkOpen
  },
  get linkOpen() {
    return useConnectionStore().isLinked
  },
  get intentionalDisconnect() {
    return useConnectionStore().link.isLeft === true
  },
  get isRebootWindowOpen() {
    return awaited() !== undefined
  },
  get rebootWindowMs() {
    return awaited()?.forMs ?? 0
  },
  get rebootWindowStartedAt() {
    return awaited()?.since ?? 0
  },
  get rebootTarget() {
    return awaited()?.device ?? null
  },
  /** The one board that this window wants now: it restarts, or its link was lost a moment ago. */
  get wantedBoard() {
    return (awaited() ?? missed())?.device
  },
  /** One behind an address or a Bluetooth module never appears again by itself. */
  get isBoardMissed() {
    return missed()?.device !== undefined
  },
  get rebootWindowExpired() {
    const window = awaited()
    return window !== undefined && Date.now() - window.since > window.forMs
  },

  attemptStarted(path: string, { device, automatic = false }: AttemptOptions = {}) {
    useConnectionStore().link = { is: 'CONNECTING', path, device, isAutomatic: automatic }
    if (!automatic) forgetAway()
  },
  linkOpened() {
    useConnectionStore().link.is = 'HANDSHAKING'
  },
  /** The board has told its own number. */
  boardIdentified(deviceIdentifier: string) {
    const { device } = useConnectionStore().link
    if (device) device.deviceIdentifier = deviceIdentifier
  },
  boardReady(is: 'CONNECTED' | 'CLI') {
    useConnectionStore().link.is = is
    forgetAway()
  },
  attemptFailed() {
    useConnectionStore().link.is = awaited() ? 'IDLE' : 'FAILED'
  },
  notifyClosed() {
    useConnectionStore().link.is = 'IDLE'
  },

  /** A restart that the application has not ordered leaves the link as it is until it drops. */
  requestReboot(durationMs = 10_000, device?: DeviceDescription, { isOrdered = true } = {}) {
    const { link, isLinked } = useConnectionStore()
    setAway('awaited', durationMs, device)
    if (isOrdered && isLinked) link.is = 'REBOOTING'
  },
  /** It was not there yet. */
  lookedForBoard() {
    const window = awaited()
    if (window) window.looks++
  },
  /** The link has led to another one of its make. */
  strangerCame() {
    const { path } = useConnectionStore().link
    if (path) this.wantedBoard?.others.push(path)
  },
  /** Some systems give the paths anew after a hub has lost its power. */
  deviceAppeared(path: string) {
    const device = missed()?.device
    if (device) device.others = device.others.filter((other) => other !== path)
  },
  /** Ends the wait for a board. Without an outcome, the pilot has turned to something else. */
  concludeReboot(outcome?: RebootOutcome) {
    const window = awaited()
    if (window && outcome) window.is = outcome
    else if (window) useConnectionStore().away = undefined
  },

  markIntentionalDisconnect() {
    const { link } = useConnectionStore()
    link.isLeft = true
    const window = awaited()
    if (window) this.boardLeft(window.device)
    else forgetAway()
  },
  /** It restarts, and will appear again. */
  boardLeft(device?: DeviceDescription) {
    setAwayFor('left', 10_000, device)
  },
  /** The other windows see it appear, too, and find out in this time that it is not theirs. */
  leftBoardAppeared() {
    setAwayFor('left', 1000, useConnectionStore().away?.device)
  },
  boardMissed(device?: DeviceDescription) {
    setAwayFor('missed', 5000, device)
  },
  boardSent() {
    setAwayFor('sent', 5000, useConnectionStore().link.device)
  },
  shutdown() {
    Object.assign(useConnectionStore(), { link: { is: 'IDLE' }, away: undefined })
  },
}

export const getConnectionLifecycle = () => lifecycle

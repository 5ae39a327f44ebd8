import { defineStore } from 'pinia'
import { computed, reactive, ref } from 'vue'
import type { DeviceDescription } from '@/connection/deviceHandler'
import { fromAbove } from './fromAbove'
import { vm } from './vm'

/** The state of the one link to a board, as the whole application sees it. */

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

const attempt: ConnectionPhase[] = ['CONNECTING', 'HANDSHAKING', 'REBOOTING', 'RECONNECTING']
const reboot: ConnectionPhase[] = ['REBOOTING', 'RECONNECTING']

/** While it is open, a rebooting board is expected back. */
interface RebootWindow {
  startedAt: number
  durationMs: number
  target: DeviceDescription | null
}

/**
 * What came of a restart: the board is connected again; it stays away; the pilot is to connect by hand; or
 * its Bluetooth module has dropped the link, and only he can choose it again. Nothing when he has turned
 * to something else.
 */
export type RebootOutcome = 'back' | 'lost' | 'unwatched' | 'dropped'

class ConnectionLifecycle {
  _state: ConnectionPhase = 'IDLE'
  _intentionalDisconnect = false
  _linkOpen = false
  _rebootWindow: RebootWindow | null = null
  _automaticAttempt = false
  _rebootOutcome: RebootOutcome | undefined = undefined

  get state() {
    return this._state
  }
  get isFlashing() {
    return this._state === 'FLASHING'
  }
  get isReconnecting() {
    return attempt.includes(this._state)
  }
  /** A failed automatic attempt is nothing that the pilot asked for. */
  get failureIsUserFacing() {
    return !this._automaticAttempt || this._linkOpen
  }
  get linkOpen() {
    return this._linkOpen
  }
  get intentionalDisconnect() {
    return this._intentionalDisconnect
  }
  get isRebootWindowOpen() {
    return this._rebootWindow !== null
  }
  get rebootWindowMs() {
    return this._rebootWindow?.durationMs ?? 0
  }
  get rebootWindowStartedAt() {
    return this._rebootWindow?.startedAt ?? 0
  }
  get rebootTarget() {
    return this._rebootWindow?.target ?? null
  }
  get rebootOutcome() {
    return this._rebootOutcome
  }
  get rebootWindowExpired() {
    const window = this._rebootWindow
    return window !== null && Date.now() - window.startedAt > window.durationMs
  }

  attemptStarted(automatic = false) {
    this._automaticAttempt = automatic
    if (!reboot.includes(this._state)) this._state = 'CONNECTING'
  }
  setPhase(phase: ConnectionPhase) {
    this._state = phase
  }
  requestReboot(durationMs = 10_000, target: DeviceDescription | null = null) {
    this._rebootWindow = { startedAt: Date.now(), durationMs, target }
    if (!attempt.includes(this._state)) this._state = 'REBOOTING'
  }
  reconnectStarted() {
    this._state = 'RECONNECTING'
  }
  concludeReboot(
    success: boolean,
    outcome: RebootOutcome | undefined = success ? 'back' : undefined,
  ) {
    this._rebootWindow = null
    this._rebootOutcome = outcome
    this._state = success ? 'CONNECTED' : 'IDLE'
  }
  notifyClosed() {
    if (!reboot.includes(this._state)) this._state = 'IDLE'
  }
  beginDeviceReplacement() {
    this._state = 'FLASHING'
  }
  endFlashing() {
    if (this._state === 'FLASHING') this._state = 'IDLE'
  }
  markIntentionalDisconnect() {
    this._intentionalDisconnect = true
  }
  clearIntentionalDisconnect() {
    this._intentionalDisconnect = false
  }
  setLinkOpen(open: boolean) {
    this._linkOpen = open
  }
  shutdown() {
    this._linkOpen = false
    this._rebootWindow = null
    this._state = 'IDLE'
  }
}

const lifecycle = reactive(new ConnectionLifecycle())
export const getConnectionLifecycle = () => lifecycle

/** Held by a feature that needs the link for itself; nobody connects or changes tabs meanwhile. */
export const ConnectLock = reactive({ locked: false })

export const useConnectionStore = defineStore('connection', () => {
  const liveDataPaused = ref(false)
  return {
    connectingTo: ref<string | false>(false),
    connectedTo: ref<string | false>(false),
    connectLock: computed<boolean>({
      get: () => ConnectLock.locked,
      set: (locked) => (ConnectLock.locked = Boolean(locked)),
    }),
    flashingInProgress: ref(false),
    bootloaderRebootMode: ref(0),
    connectionValid: ref(false),
    virtualMode: ref(false),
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

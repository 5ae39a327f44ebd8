import { useConnectionStore } from '@/shell/connection'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { MspCode } from './codes'
import { CommandLine } from './commandLine'
import { callSafely } from './decoder'
import { MspDataView } from './dataView'
import { isMspCancelledError, MspCancelledError, MspCrcError, MspTimeoutError } from './errors'
import type { MspError } from './errors'
import { encode_message_v1, encode_message_v2 } from './framing'
import { LatestValues } from './latestValues'

/** The board's answer, as the one who asked gets it. */
export interface MspReply {
  command: number
  data: MspDataView
  length: number
  crcError: boolean
  /** 1 when the board refused the request. */
  unsupported: number
}

type MspCallback = (reply?: MspReply, error?: MspError) => void

/** A request that waits for its answer. */
interface MspRequest {
  code: number
  /** The frame, for sending it again. */
  requestBuffer: Uint8Array<ArrayBuffer>
  /** Others of its code want something else. */
  hasPayload: boolean
  /** Runs until the request is sent again, or given up. */
  timer?: ReturnType<typeof setTimeout>
  callback?: MspCallback
  /** Its callback is told of failures. */
  errorAware: boolean
  callbackSent?: () => void
  notifyTimeout?: boolean
  /** It is sent again every second until the link ends. */
  patient?: boolean
  attempts: number
  /** For how many seconds other answers have come, and nothing of its own. */
  overtaken?: number
}

/**
 * What keeps a board busy for so many milliseconds at most. It hears nothing meanwhile, and would do twice
 * what it is told twice. A restart is not among them: two do no harm, but one that was not heard would pass
 * for done.
 */
export const slowMs: Partial<Record<number, number>> = {
  [MspCode.MSP_EEPROM_WRITE]: 10_000,
  [MspCode.MSP_RESET_CONF]: 10_000,
  [MspCode.MSP_DATAFLASH_ERASE]: 900_000,
}

const isSame = (a: MspRequest, b: MspRequest) =>
  a.code === b.code &&
  a.requestBuffer.length === b.requestBuffer.length &&
  a.requestBuffer.every((byte, i) => byte === b.requestBuffer[i])

/** Requests to the board. A reply tells only its code, by which it finds those who wait for it. */
export class RequestQueue extends CommandLine {
  readonly TIMEOUT = 1000
  readonly MAX_RETRIES = 3
  callbacks: MspRequest[] = []
  /** Requests that would be taken for the pending one of their code, in their order. */
  parked = new Map<number, MspRequest[]>()
  /** Codes of which more answers may come than are waited for. */
  private readonly surplus = new Set<number>()
  /** Codes of which a late answer may still come, and would pass for that to the next request. */
  private readonly unsettled = new Set<number>()
  /** The question by whose answer they have come, and the next one. */
  private question?: Promise<void>
  private nextQuestion?: Promise<void>
  /** A stop must not wait until the page is gone. */
  readonly motors = new LatestValues(() => this.link, MspCode.MSP_SET_MOTOR, { isUrgent: true })
  /** Whether the board may arm. */
  readonly arming = new LatestValues(() => this.link, MspCode.MSP_SET_ARMING_DISABLED)
  /** Never repeated: old ones would fly on when nobody holds the sticks. */
  readonly sticks = new LatestValues(() => this.link, MspCode.MSP_SET_RAW_RC, { isRepeated: false })
  private readonly latestValues = [this.motors, this.arming, this.sticks]
  /** The board has left a request unanswered: it may have restarted. Whoever looks into that resets it. */
  wasSilent = false
  /** What comes before `from` was on its way; after that, the board hears again. */
  private deafness = { from: 0, until: 0 }
  /** Told the code when an awaited request has been given up. */
  onTimeout: ((code: number) => void) | null = null

  /** For those who ask again and again: gives whether it went out, and never tells of a failure. */
  send_message(
    code: number,
    payload?: readonly number[],
    callbackSent?: () => void,
    callback?: MspCallback,
  ): boolean {
    if (!code || !this.link.connected || useConnectionStore().virtualMode) {
      callback?.()
      return false
    }
    this._transmit(code, payload, { callbackSent, callback, errorAware: false })
    return true
  }

  /**
   * Gives the reply, or nothing from the demo board. With `replyIsComing` the request has gone out
   * before, and does so again only when nothing comes. A `patient` one is repeated for as long as the link
   * holds: the board may still be starting.
   */
  async promise(
    code: number,
    payload?: readonly number[],
    { notifyTimeout = true, replyIsComing = false, patient = false } = {},
  ): Promise<MspReply | undefined> {
    if (!code || useConnectionStore().virtualMode) return undefined
    if (!this.link.connected) {
      throw new MspCancelledError('MSP request while disconnected', 'disconnected', code)
    }
    return new Promise((resolve, reject) => {
      const callback: MspCallback = (reply, error) => (error ? reject(error) : resolve(reply))
      const caller = { callback, errorAware: true, notifyTimeout, patient }
      this._transmit(code, payload, caller, replyIsComing)
    })
  }

  _transmit(
    code: number,
    payload: readonly number[] | undefined,
    caller: Omit<MspRequest, 'code' | 'requestBuffer' | 'hasPayload' | 'attempts'>,
    replyIsComing = false,
  ): void {
    const encode = code < 255 ? encode_message_v1 : encode_message_v2
    const request: MspRequest = {
      code,
      requestBuffer: encode(code, payload),
      hasPayload: Boolean(payload?.length),
      attempts: 1,
      ...caller,
    }
    const pending = this.callbacks.filter((other) => other.code === code)
    const parked = this.parked.get(code) ?? []
    // Of a tab that was left, perhaps.
    if (pending.length === 0 && !replyIsComing) void this._settle(code)
    const isHeldBack =
      parked.length > 0 ||
      (this.unsettled.has(code) && !replyIsComing) ||
      pending.some((other) => other.errorAware && !isSame(other, request))
    if (request.errorAware && isHeldBack) {
      this.parked.set(code, [...parked, request])
      return
    }
    // One that has been given up is not asked for any more.
    const isAsked = pending.some((other) => other.timer && isSame(other, request))
    if (request.errorAware || !isAsked) this._arm_timer(request)
    this.callbacks.push(request)
    if (replyIsComing || (!payload && isAsked)) return
    // The first answer is for all of them.
    if (request.hasPayload && pending.length > 0) this.surplus.add(code)
    void this._send(request)
  }

  async _send({ code, requestBuffer, callbackSent }: MspRequest): Promise<void> {
    const busyMs = slowMs[code]
    // Polls have rested: whether it is dead or has only lost this, the next one tells.
    if (busyMs) this.expectSilence(busyMs + this.TIMEOUT)
    const { bytesSent } = await this.link.send(requestBuffer)
    if (bytesSent === requestBuffer.length && callbackSent) {
      callSafely(`Callback of sent request ${code}`, callbackSent)
    }
  }

  /** For what may leave the board deaf for so long. */
  expectSilence(milliseconds: number): void {
    const now = Date.now()
    this.deafness = { from: now + 1000, until: now + milliseconds }
  }

  /** The board says nothing any more, and has no reason for that. */
  get isDead(): boolean {
    const { from, until } = this.deafness
    const isDeaf = Date.now() < until && (this.last_received_timestamp ?? 0) < from
    return this.silence >= 5000 && !isDeaf
  }

  _arm_timer(request: MspRequest, hasSlept = false): void {
    const time = slowMs[request.code] ?? this.TIMEOUT
    const due = Date.now() + time
    request.timer = setTimeout(() => {
      // A page that has slept, as on a locked phone, must first hear what has come meanwhile.
      if (!hasSlept && Date.now() - due > 1000) this._arm_timer(request, true)
      else this._on_timeout(request)
    }, time)
  }

  _on_timeout(request: MspRequest): void {
    const { code, requestBuffer } = request
    if (this._is_on_its_way(request)) return this._arm_timer(request)
    this._drop_broken_frame()
    this.wasSilent = true
    if (!(code in slowMs) && (request.patient || request.attempts < this.MAX_RETRIES)) {
      request.attempts++
      console.warn(
        `MSP: data request timed-out: ${code} ID: ${this.link.connectionId}` +
          ` TAB: ${useNavigationStore().activeTab}` +
          ` QUEUE: ${this.callbacks.length} (${this.callbacks.map((other) => other.code)})`,
      )
      if (request.hasPayload) this.surplus.add(code)
      void this.link.send(requestBuffer)
      return this._arm_timer(request)
    }
    request.timer = undefined
    // The others stay, for a reply that is very late.
    if (!request.errorAware) return
    this.callbacks = this.callbacks.filter((other) => other !== request)
    this._fail(request, new MspTimeoutError(code))
    this._release_parked(code)
    if (request.notifyTimeout) this.onTimeout?.(code)
  }

  /** Whether the answer may still come. Asked again, the board would send it twice. */
  private _is_on_its_way(request: MspRequest): boolean {
    const { code, overtaken = 0 } = request
    if (code !== MspCode.MSP_DATAFLASH_READ) return this._is_receiving(code, 200)
    // A slow link takes longer for a block, and may have other answers to bring before it.
    const isComing = this._is_receiving(code, this.TIMEOUT)
    const isLost = !isComing && (this.silence >= this.TIMEOUT || overtaken >= 4)
    request.overtaken = isComing || isLost ? 0 : overtaken + 1
    return !isLost
  }

  _fail({ code, callback }: MspRequest, error: MspError): void {
    callSafely(`Callback of request ${code}`, () => callback?.(undefined, error))
  }

  /** Waits until no late answer of a code can come any more. */
  private async _settle(code: number): Promise<void> {
    if (this.unsettled.has(code) || !this.surplus.delete(code)) return
    this.unsettled.add(code)
    // One that is on its way may have left too early for this code.
    const next = () => this._ask_in_between()
    await (this.question ? (this.nextQuestion ??= this.question.then(next)) : next())
    this.unsettled.delete(code)
    this._release_parked(code)
  }

  /** The board answers in order: behind the answer to this, there is none to what was asked before. */
  private _ask_in_between(): Promise<void> {
    this.nextQuestion = undefined
    this.question = this._ask_version().then(() => {
      this.question = undefined
    })
    return this.question
  }

  private async _ask_version(): Promise<void> {
    let replyIsComing = false
    do {
      // When nothing comes, the next request still has its own three tries.
      const answer: Promise<unknown> = this.promise(MspCode.MSP_API_VERSION, undefined, {
        notifyTimeout: false,
        replyIsComing,
      })
      // A tab change sweeps this question away, too; its answer still comes.
      replyIsComing = await answer.then(
        () => false,
        (error) => isMspCancelledError(error) && error.reason === 'cleanup',
      )
    } while (replyIsComing)
  }

  /** The frame that has just come in answers all who wait for its code, the newest first. */
  settleCallbacks(): void {
    const { code, crcError, unsupported } = this
    const { buffer, byteOffset, byteLength: length } = this.dataView
    const settled = this.callbacks.filter((request) => request.code === code).reverse()
    // All leave the list before the first is called: he may ask again at once, and must not join the old.
    this.callbacks = this.callbacks.filter((request) => request.code !== code)
    for (const { timer } of settled) clearTimeout(timer)
    for (const { callback, errorAware } of settled) {
      // Whoever reads the payload himself reads it from its start.
      const data = new MspDataView(buffer, byteOffset, length)
      try {
        if (errorAware && crcError) callback?.(undefined, new MspCrcError(code))
        else callback?.({ command: code, data, length, crcError, unsupported })
      } catch (error) {
        console.error(`callback for code ${code} threw:`, error)
      }
    }
  }

  /** Sends the next request that had to wait for another one of its code. */
  _release_parked(code: number): void {
    void this._settle(code)
    if (this.unsettled.has(code)) return
    if (this.callbacks.some((other) => other.errorAware && other.code === code)) return
    const [next, ...rest] = this.parked.get(code) ?? []
    if (!next) return
    if (rest.length > 0) this.parked.set(code, rest)
    else this.parked.delete(code)
    this._arm_timer(next)
    this.callbacks.push(next)
    void this._send(next)
  }

  /** Ends the requests of a tab that is left. Only awaited ones are told. */
  callbacks_cleanup(error: MspError = new MspCancelledError('MSP queue cleared')): void {
    const ended = [...this.callbacks, ...[...this.parked.values()].flat()]
    for (const { code, hasPayload } of this.callbacks) if (hasPayload) this.surplus.add(code)
    this.callbacks = []
    this.parked.clear()
    for (const { timer } of ended) clearTimeout(timer)
    for (const request of ended) if (request.errorAware) this._fail(request, error)
  }

  /** Leaves nothing of a link that has closed, or on which a command line would take it for typing. */
  disconnect_cleanup(): void {
    this._reset_decoder()
    this.packet_error = 0
    this.wasSilent = false
    this.deafness.until = 0
    for (const values of this.latestValues) values.end()
    this.callbacks_cleanup(new MspCancelledError('Serial connection closed', 'disconnected'))
    this.surplus.clear()
    this._drain_cli_queue()
  }

  override notify(): void {
    // Of a damaged answer, nobody knows what it was.
    if (!this.crcError) {
      this.latestValues.find(({ code }) => code === this.code)?.hear(this.unsupported === 1)
    }
    super.notify()
  }
}

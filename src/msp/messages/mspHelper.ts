import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { MspBuffer } from '../protocol/buffer'
import { MspCode, mspCodeName } from '../protocol/codes'
import { createFlashReader } from '../flash/dataflash'
import { process_data } from './dispatch'
import {
  isMspCancelledError,
  MspCancelledError,
  MspError,
  MspTimeoutError,
  repeatIfDamaged,
  UnconfirmedSaveError,
} from '../protocol/errors'
import { useFlightControllerStore } from '../board/flightController'
import {
  forgetChanges,
  hasForgotten,
  hasRestarted,
  lockMotors,
  noteArming,
  noteChange,
  noteReset,
  noteRestart,
} from '../board/memory'
import { mspListEncoders, mspRequestEncoders } from './'
import type { BoardConfig } from '../board/state'
import { slowMs } from '../protocol/requestQueue'
import type { RequestQueue } from '../protocol/requestQueue'

type ArmingState = Pick<BoardConfig, 'armingDisabled' | 'runawayTakeoffPreventionDisabled'>

/** The payload of a request, built from what the store holds now. */
export function crunch(code: number, argument?: number): MspBuffer {
  const buffer = new MspBuffer()
  mspRequestEncoders.get(code)?.(buffer, useFlightControllerStore(), argument)
  return buffer
}

class MspRefusal extends MspError {
  constructor(code: number) {
    super(`The flight controller refused ${mspCodeName(code)}`, code)
  }
}

/** Whether the board holds what this tells it until it is told to store it. */
const changesSettings = (code: number) => /_(SET|SELECT|COPY)_/.test(mspCodeName(code) ?? '')
/** After these, it holds nothing that it has not stored. */
const storesSettings: number[] = [MspCode.MSP_EEPROM_WRITE, MspCode.MSP_RESET_CONF]

/** To be called before the board is told this. What it gives takes that back, if the board refuses. */
function note(code: number): (() => void) | undefined {
  // The board may have reset all, and its answer be lost.
  if (code === MspCode.MSP_RESET_CONF) return lockMotors()
  return changesSettings(code) ? noteChange() : undefined
}

/** Each value in two bytes. */
function pack16(values: readonly number[]): MspBuffer {
  const buffer = new MspBuffer()
  for (const value of values) buffer.push16(value)
  return buffer
}

/** What tabs ask of the board besides single requests. Each ends when the board has answered, or fails. */
export function createMspHelper(
  msp: Pick<RequestQueue, 'link' | 'promise' | 'motors' | 'arming' | 'sticks' | 'wasSilent'>,
) {
  /**
   * For what keeps the board busy. When it answers a later question first, it has not heard this, and is
   * told once more.
   */
  async function askOnce(code: number, payload: readonly number[]) {
    const connection = useConnectionStore()
    const isPaused = connection.liveDataPaused
    connection.pauseLiveData()
    let isAnswered = false
    const ask = () => msp.promise(code, payload).finally(() => (isAnswered = true))
    try {
      const answer = ask()
      await Promise.race([answer, pause(5000)])
      if (isAnswered) return await answer
      msp.wasSilent = true
      await Promise.race([answer, checkUninterrupted({ patient: true })])
      return await (isAnswered ? answer : ask())
    } finally {
      if (!isPaused) connection.resumeLiveData()
    }
  }

  /**
   * Like `MSP.promise`, for what must not pass for done when the board refuses it. Without a payload,
   * the board is told what the store holds.
   */
  async function command(code: number, payload: readonly number[] = crunch(code)) {
    // A restart that nobody has noticed yet would later pass for one that came after this.
    const isChange = changesSettings(code) || code === MspCode.MSP_RESET_CONF
    if (isChange && useConnectionStore().connectionValid) await checkUninterrupted()
    const takeBack = note(code)
    if (code === MspCode.MSP_SET_RESET_CURR_PID) noteReset()
    const reply = await repeatIfDamaged(() =>
      code in slowMs ? askOnce(code, payload) : msp.promise(code, payload),
    )
    if (reply?.unsupported) {
      takeBack?.()
      throw new MspRefusal(code)
    }
    if (storesSettings.includes(code)) forgetChanges()
    // Of a board that refuses the order not to arm, nothing else will tell that it has restarted.
    if (code === MspCode.MSP_REBOOT && hasRestarted() === undefined) noteRestart()
    return reply
  }

  /** A list goes element by element; the first that fails or is refused ends it. */
  const sendList = (code: number) => async () => {
    const payloads = mspListEncoders.get(code)?.(useFlightControllerStore()) ?? []
    for (const payload of payloads) await command(code, payload)
  }

  /** Fails when the board has restarted on the open link: what it was told before is gone. */
  async function checkUninterrupted({ patient = false } = {}) {
    if (!msp.wasSilent) return
    await repeatIfDamaged(() => msp.promise(MspCode.MSP_STATUS_EX, undefined, { patient }))
    if (hasForgotten()) throw new Error('The flight controller has restarted meanwhile')
    msp.wasSilent = false
  }

  async function applyArmingState(wanted: ArmingState) {
    const { config } = useFlightControllerStore()
    const { armingDisabled, runawayTakeoffPreventionDisabled } = wanted
    if (
      config.armingDisabled === armingDisabled &&
      config.runawayTakeoffPreventionDisabled === runawayTakeoffPreventionDisabled
    ) {
      return
    }
    Object.assign(config, wanted)
    const code = MspCode.MSP_SET_ARMING_DISABLED
    noteArming(false)
    const answer = await msp.arming.send(crunch(code))
    if (answer !== 'taken') {
      // Nobody knows now whether the board arms. No request wants this pair, so the next one goes out.
      Object.assign(config, { armingDisabled: true, runawayTakeoffPreventionDisabled: true })
      if (answer === 'refused') throw new MspRefusal(code)
      throw new MspCancelledError('Serial connection closed', 'disconnected', code)
    }
    noteArming(armingDisabled)
    const runawayPrevention = runawayTakeoffPreventionDisabled
      ? 'runawayTakeoffPreventionDisabled'
      : 'runawayTakeoffPreventionEnabled'
    const news: TextKeyWith[] = armingDisabled
      ? ['armingDisabled']
      : ['armingEnabled', runawayPrevention]
    // The motor test says so itself, and news would lie over the switch that ends it.
    const quiet = armingDisabled || runawayTakeoffPreventionDisabled
    for (const text of news) writeAppLog(i18n.getMessage(text), { quiet })
  }
  const disableArming = () =>
    applyArmingState({ armingDisabled: true, runawayTakeoffPreventionDisabled: false })

  return {
    process_data,
    crunch,
    command,

    sendServoConfigurations: sendList(MspCode.MSP_SET_SERVO_CONFIGURATION),
    sendModeRanges: sendList(MspCode.MSP_SET_MODE_RANGE),
    sendAdjustmentRanges: sendList(MspCode.MSP_SET_ADJUSTMENT_RANGE),
    sendVoltageConfig: sendList(MspCode.MSP_SET_VOLTAGE_METER_CONFIG),
    sendCurrentConfig: sendList(MspCode.MSP_SET_CURRENT_METER_CONFIG),
    sendRxFailConfig: sendList(MspCode.MSP_SET_RXFAIL_CONFIG),

    /**
     * The values of all motors, each in place of those before. Repeated until the board answers, and
     * complete then: only after that it is sure that the motors have stopped.
     */
    setMotors: (values: readonly number[]) => msp.motors.send(pack16(values)),
    /** Channels in microseconds. Each call replaces the one before, so none is waited for. */
    setRawRx: (channels: readonly number[]) => void msp.sticks.send(pack16(channels)),
    ...createFlashReader(msp),
    loadSerialConfig: () => repeatIfDamaged(() => msp.promise(MspCode.MSP2_COMMON_SERIAL_CONFIG)),

    disableArming,
    enableArming: () =>
      applyArmingState({ armingDisabled: false, runawayTakeoffPreventionDisabled: false }),
    enableArmingForMotorTest: () =>
      applyArmingState({ armingDisabled: false, runawayTakeoffPreventionDisabled: true }),

    /** Stores the settings for good. After an `UnconfirmedSaveError` they may be stored, after any other not. */
    async writeConfiguration() {
      disableArming().catch((error) => {
        if (!isMspCancelledError(error)) console.error('Arming could not be disabled:', error)
      })
      // A motor may still turn, and a board that stores its settings is deaf.
      if (msp.motors.isUnanswered) await Promise.race([msp.motors.answered(), pause(3000)])
      if (msp.motors.isUnanswered) throw new MspTimeoutError(MspCode.MSP_SET_MOTOR)
      await pause(100)
      await checkUninterrupted()
      const isSent = msp.link.connected
      try {
        await command(MspCode.MSP_EEPROM_WRITE)
        await checkUninterrupted()
      } catch (error) {
        throw isSent && !(error instanceof MspRefusal) ? new UnconfirmedSaveError(error) : error
      }
      console.info('Configuration saved to EEPROM')
      writeAppLog(i18n.getMessage('configurationEepromSaved'), { spoken: true })
    },
  }
}

import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { MspBuffer } from '../protocol/buffer'
import { MspCode, mspCodeName } from '../protocol/codes'
import { createDataflashRead } from '../flash/dataflash'
import { process_data } from './dispatch'
import type { MspReply } from './dispatch'
import { isMspCancelledError, MspError } from '../protocol/errors'
import { useFlightControllerStore } from '../board/flightController'
import { mspListEncoders, mspRequestEncoders } from './'
import type { BoardConfig } from '../board/state'

/** What is needed of the `MSP` object. */
interface RequestQueue {
  promise(code: number, payload?: number[]): Promise<MspReply | undefined>
  send_message(code: number, payload?: number[]): boolean
}

type ArmingState = Pick<BoardConfig, 'armingDisabled' | 'runawayTakeoffPreventionDisabled'>

/** The payload of a request, built from what the store holds now. */
export function crunch(code: number, argument?: number): MspBuffer {
  const buffer = new MspBuffer()
  mspRequestEncoders.get(code)?.(buffer, useFlightControllerStore(), argument)
  return buffer
}

/** What tabs ask of the board besides single requests. Each ends when the board has answered, or fails. */
export function createMspHelper(msp: RequestQueue) {
  const send = (code: number) => msp.promise(code, crunch(code))

  /** A list goes element by element; the first that fails ends it. */
  const sendList = (code: number) => async () => {
    const payloads = mspListEncoders.get(code)?.(useFlightControllerStore()) ?? []
    for (const payload of payloads) await msp.promise(code, payload)
  }

  /** For what must not pass for done when the board refuses it. */
  async function command(code: number) {
    const reply = await send(code)
    if (reply?.unsupported) {
      throw new MspError(`The flight controller refused ${mspCodeName(code)}`, code)
    }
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
    try {
      await command(MspCode.MSP_SET_ARMING_DISABLED)
    } catch (error) {
      // Nobody knows now whether the board arms. No request wants this pair, so the next one goes out.
      Object.assign(config, { armingDisabled: true, runawayTakeoffPreventionDisabled: true })
      throw error
    }
    const runawayPrevention = runawayTakeoffPreventionDisabled
      ? 'runawayTakeoffPreventionDisabled'
      : 'runawayTakeoffPreventionEnabled'
    const news: TextKeyWith[] = armingDisabled
      ? ['armingDisabled']
      : ['armingEnabled', runawayPrevention]
    for (const text of news) writeAppLog(i18n.getMessage(text))
  }
  const disableArming = () =>
    applyArmingState({ armingDisabled: true, runawayTakeoffPreventionDisabled: false })

  return {
    process_data,
    crunch,

    sendServoConfigurations: sendList(MspCode.MSP_SET_SERVO_CONFIGURATION),
    sendModeRanges: sendList(MspCode.MSP_SET_MODE_RANGE),
    sendAdjustmentRanges: sendList(MspCode.MSP_SET_ADJUSTMENT_RANGE),
    sendVoltageConfig: sendList(MspCode.MSP_SET_VOLTAGE_METER_CONFIG),
    sendCurrentConfig: sendList(MspCode.MSP_SET_CURRENT_METER_CONFIG),
    sendRxFailConfig: sendList(MspCode.MSP_SET_RXFAIL_CONFIG),
    sendLedStripConfig: sendList(MspCode.MSP_SET_LED_STRIP_CONFIG),
    sendLedStripModeColors: sendList(MspCode.MSP_SET_LED_STRIP_MODECOLOR),
    async sendLedStripColors() {
      if (useFlightControllerStore().ledColors.length > 0) await send(MspCode.MSP_SET_LED_COLORS)
    },
    sendLedStripConfigValues: () => send(MspCode.MSP2_SET_LED_STRIP_CONFIG_VALUES),

    /** Channels in microseconds. Each call replaces the one before, so none is waited for. */
    setRawRx(channels: number[]) {
      const buffer = new MspBuffer()
      for (const channel of channels) buffer.push16(channel)
      msp.send_message(MspCode.MSP_SET_RAW_RC, buffer)
    },
    dataflashRead: createDataflashRead(msp),
    loadSerialConfig: () => msp.promise(MspCode.MSP2_COMMON_SERIAL_CONFIG),

    disableArming,
    enableArming: () =>
      applyArmingState({ armingDisabled: false, runawayTakeoffPreventionDisabled: false }),
    enableArmingForMotorTest: () =>
      applyArmingState({ armingDisabled: false, runawayTakeoffPreventionDisabled: true }),

    /** Stores the settings for good. */
    async writeConfiguration() {
      disableArming().catch((error) => {
        if (!isMspCancelledError(error)) console.error('Arming could not be disabled:', error)
      })
      await new Promise((done) => setTimeout(done, 100))
      await command(MspCode.MSP_EEPROM_WRITE)
      console.info('Configuration saved to EEPROM')
      writeAppLog(i18n.getMessage('configurationEepromSaved'))
    },
  }
}

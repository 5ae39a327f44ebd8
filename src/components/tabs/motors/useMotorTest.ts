import { useEventListener } from '@vueuse/core'
import { computed, reactive, ref, watch } from 'vue'
import { bitCheck } from '@/msp/board/bits'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { driveMotors, stopMotors, stopValue } from '@/msp/session/motorSafety'
import { useDialogStore } from '@/shell/dialogs/store'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { DshotCommand, dshotPayload } from './dshotCommand'
import { useMotorGuard } from './motorGuard'
import { useStopKeys } from './stopKeys'

const { ALL_MOTORS, dshotCommands_e } = DshotCommand

/** Has the ESCs tell more than their speed. It has no name of its own. */
const EXTENDED_TELEMETRY = 13

/** Sliders move more often than a board can follow. */
const SEND_MS = 10

interface MotorTestOptions {
  isDshot: () => boolean
  /** Settings were changed and not saved: the motors would turn by others than those on the screen. */
  hasChanges: () => boolean
  /** Nothing may start a motor now. */
  isLocked: () => boolean
}

export type MotorTest = ReturnType<typeof useMotorTest>

/** Spins motors from the screen, until anything at all suggests that the pilot wants them to stop. */
export function useMotorTest({ isDshot, hasChanges, isLocked }: MotorTestOptions) {
  const board = useFlightControllerStore()

  const motorsTestingEnabled = ref(false)
  const motorValues = ref<number[]>([])
  const masterValue = ref(0)
  /** The stop is on its way: until the board has answered it, motors may turn. */
  const isStopping = ref(false)
  const isArmed = computed(() => bitCheck(board.config.mode, 0))

  function rest() {
    masterValue.value = stopValue.value
    motorValues.value = Array<number>(8).fill(stopValue.value)
  }
  watch(stopValue, () => motorsTestingEnabled.value || rest(), { immediate: true })

  let timer: ReturnType<typeof setTimeout> | undefined
  function sendSoon() {
    timer ??= setTimeout(() => {
      timer = undefined
      driveMotors(motorValues.value)
    }, SEND_MS)
  }

  async function stopAllMotors() {
    clearTimeout(timer)
    timer = undefined
    rest()
    isStopping.value = true
    if (await stopMotors()) isStopping.value = false
  }

  function setArming(request: Promise<void>) {
    request.catch((error) => {
      if (!isMspCancelledError(error)) console.error('Arming could not be switched:', error)
    })
  }
  function sendDshot(command: number) {
    if (!isDshot()) return
    MSP.send_message(MspCode.MSP2_SEND_DSHOT_COMMAND, dshotPayload(ALL_MOTORS, command))
  }

  /** Nothing here is waited for before the motors are told. */
  function stopAll() {
    motorsTestingEnabled.value = false
    setArming(mspHelper.disableArming())
    sendDshot(dshotCommands_e.DSHOT_CMD_MOTOR_STOP)
    void stopAllMotors()
  }
  function end() {
    if (motorsTestingEnabled.value) stopAll()
  }

  function start() {
    if (isLocked() || motorsTestingEnabled.value) return
    if (hasChanges()) {
      stopAll()
      useDialog().openInfo(
        t('noticeTitle'),
        i18n.getMessage('motorsDialogSettingsChanged'),
        undefined,
        { confirmText: t('motorsDialogSettingsChangedOk') },
      )
      return
    }
    motorsTestingEnabled.value = true
    sendDshot(EXTENDED_TELEMETRY)
    setArming(mspHelper.enableArmingForMotorTest())
  }

  const slidersDisabled = computed(() => !motorsTestingEnabled.value || isArmed.value)

  function setMotor(motor: number, value: number) {
    if (slidersDisabled.value) return
    motorValues.value[motor] = value
    sendSoon()
  }
  /** Moves the first motors together; outputs that drive none stay at rest. */
  function setMaster(value: number, motors: number) {
    if (slidersDisabled.value) return
    masterValue.value = value
    motorValues.value.fill(value, 0, motors)
    sendSoon()
  }

  // The board takes no values while it is armed. Disarmed, it would return to the last ones.
  watch(
    isArmed,
    () => {
      if (isArmed.value && motorsTestingEnabled.value) void stopAllMotors()
    },
    { flush: 'sync' },
  )
  watch([hasChanges, isLocked], () => (hasChanges() || isLocked()) && end(), { flush: 'sync' })

  useStopKeys(() => motorsTestingEnabled.value, end)

  // A dialog covers the stop button, and a phone has no keys. Some are not the dialog store's.
  const dialogs = useDialogStore()
  watch(
    () => dialogs.activeDialog,
    (dialog) => dialog && end(),
    { flush: 'sync' },
  )
  useEventListener('focusin', ({ target }) => {
    if (target instanceof Element && target.closest('[role="dialog"]')) end()
  })
  useMotorGuard(end)

  return reactive({
    motorsTestingEnabled,
    motorValues,
    masterValue,
    isStopping,
    isArmed,
    slidersDisabled,
    start,
    end,
    setMotor,
    setMaster,
  })
}

import { onBeforeUnmount, reactive } from 'vue'
import { defaultFileName } from '@/msp/board/defaultFileName'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { fileAccess, type ChunkWriter, type PickedFile } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { telemetryColumns, type TelemetryCode } from './telemetryProperties'

/** Tells the board's counts of channels and motors, and then its values, without waiting for them. */
export const useLoggingRequests = () => ({
  requestInitialData: (then?: () => void) =>
    MSP.send_message(MspCode.MSP_RC, undefined, undefined, () =>
      MSP.send_message(MspCode.MSP_MOTOR, undefined, undefined, then),
    ),
  requestProperties(codes: readonly TelemetryCode[]) {
    for (const code of codes) MSP.send_message(MspCode[code])
  },
})

interface Recording extends ReturnType<typeof telemetryColumns> {
  codes: TelemetryCode[]
  writer: ChunkWriter
  /** Not yet in the file. */
  rows: string[]
  /** The pilot knows that the file takes no more. */
  isFailureTold?: boolean
}

const showError = (text: TextKeyWith) => useDialog().openInfo('Error', i18n.getMessage(text))

/** Records live values of the board into a file, row by row, until it is stopped. */
export function useTelemetry() {
  const board = useFlightControllerStore()
  const { addInterval, removeInterval } = useIntervals()
  const { requestInitialData, requestProperties } = useLoggingRequests()
  const state = reactive({
    properties: [] as TelemetryCode[],
    samplingInterval: 100,
    fileName: '',
    logging: false,
    /** A start or a stop is under way. */
    busy: false,
    samplesSaved: 0,
  })
  let file: PickedFile | undefined
  let recording: Recording | undefined
  let unmounted = false
  let writes = Promise.resolve()

  if (useConnectionStore().connectionValid) requestInitialData()

  async function pickTelemetryLogFile() {
    if (state.logging || state.busy) return
    try {
      file = await fileAccess.pickSaveFile(
        defaultFileName('log', 'csv'),
        t('fileSystemPickerFiles', { typeof: 'CSV' }),
        '.csv',
        'telemetry-log-file',
      )
      state.fileName = file?.name ?? ''
    } catch (error) {
      console.log('Log file selection failed:', error)
    }
  }

  function toggleTelemetryProperty(code: TelemetryCode) {
    if (state.logging || state.busy) return
    const rest = state.properties.filter((chosen) => chosen !== code)
    state.properties = rest.length < state.properties.length ? rest : [...rest, code]
  }

  const appendTelemetryRow = () => recording?.rows.push(recording.row(Date.now(), board))

  async function flushTelemetryRows() {
    if (!recording?.rows.length) return
    const { writer, rows } = recording
    recording.rows = []
    try {
      await fileAccess.writeChunck(writer, `${rows.join('\n')}\n`)
      state.samplesSaved += rows.length
    } catch (error) {
      // They go out with the next flush.
      recording.rows = [...rows, ...recording.rows]
      console.error('Error appending to file:', error)
      if (recording.isFailureTold) return
      recording.isFailureTold = true
      writeAppLog(i18n.getMessage('loggingErrorNotSaved'), { failure: true })
    }
  }
  /** Writes follow each other, and none overtakes. */
  const queueFlush = () => (writes = writes.then(flushTelemetryRows))

  async function openRecording(chosen: PickedFile): Promise<Recording> {
    const codes = [...state.properties]
    const writer = await fileAccess.openFile(chosen)
    const columns = telemetryColumns(codes, board)
    try {
      await fileAccess.writeChunck(writer, `${columns.telemetryCsvHeader}\n`)
    } catch (error) {
      await closeFile(writer, 'Error closing file after start failure:')
      throw error
    }
    return { ...columns, codes, writer, rows: [] }
  }

  async function closeFile(writer: ChunkWriter, failureText: string): Promise<boolean> {
    try {
      await fileAccess.closeFile(writer)
      return true
    } catch (error) {
      console.error(failureText, error)
      return false
    }
  }

  async function startTelemetryLogging() {
    if (state.busy) return
    if (!useConnectionStore().connectedTo) return showError('loggingErrorNotConnected')
    if (!file) return showError('loggingErrorLogFile')
    if (state.properties.length === 0) return showError('loggingErrorOneProperty')
    state.busy = true
    state.samplesSaved = 0
    try {
      const { codes } = (recording = await openRecording(file))
      if (unmounted) return await stopTelemetryLogging(true)
      let polled = false
      const poll = () => {
        if (polled) appendTelemetryRow()
        polled = true
        requestProperties(codes)
      }
      addInterval('log_data_poll', poll, state.samplingInterval, true)
      addInterval('write_data', queueFlush, 1000)
      state.logging = true
    } catch (error) {
      console.error('Failed to start logging:', error)
      showError('loggingErrorLogFile')
    } finally {
      state.busy = false
    }
  }

  /** Closes the file with all rows in it; `force` also while a start or stop is under way. */
  async function stopTelemetryLogging(force = false) {
    if (state.busy && !force) return
    state.busy = true
    removeInterval('log_data_poll')
    removeInterval('write_data')
    await queueFlush()
    const ended = recording
    recording = undefined
    if (ended) {
      const closed = await closeFile(ended.writer, 'Error closing file:')
      // The pilot must not take a torso for his log.
      if (!closed || ended.rows.length > 0) showError('loggingErrorNotSaved')
    }
    state.logging = false
    state.busy = false
  }

  function toggleTelemetryLogging() {
    return state.logging ? stopTelemetryLogging() : startTelemetryLogging()
  }

  onBeforeUnmount(() => {
    unmounted = true
    return stopTelemetryLogging(true)
  })

  return { state, pickTelemetryLogFile, toggleTelemetryProperty, toggleTelemetryLogging }
}

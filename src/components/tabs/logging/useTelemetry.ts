/*
 * Records the chosen telemetry of the board into a CSV file. One interval adds a row from the
 * current state of the board and then requests fresh values, while another hands the gathered rows
 * to the file, so that sampling does not wait for the disk. Start and stop share one `recording`,
 * and `state.busy` keeps them from overlapping. A stop first flushes the rows and then closes the
 * file.
 */
import { onBeforeUnmount, reactive } from 'vue'
import { defaultFileName } from '@/msp/board/defaultFileName'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { fileAccess, type LogFile, type PickedFile } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { keepPage } from '@/shell/utilities'
import { telemetryColumns, type TelemetryCode } from './telemetryProperties'

/** Tells the board's counts of channels and motors, and then its values, without waiting for them. */
export const useLoggingRequests = () => ({
  // The motors are asked for in the callback of the RC request, and `then` is passed on as the
  // callback of the second.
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
  log: LogFile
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
  // The tail of the chain of writes. A failed append is caught inside the flush, so the next one
  // still gets its turn.
  let writes = Promise.resolve()

  // The counts must be there before a recording starts, as they fix its RC and motor columns for
  // good.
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
      // If the picker yields no file, the earlier choice is dropped too, and a start is refused.
      state.fileName = file?.name ?? ''
    } catch (error) {
      console.log('Log file selection failed:', error)
    }
  }

  function toggleTelemetryProperty(code: TelemetryCode) {
    if (state.logging || state.busy) return
    // An unchanged length means that the code was not chosen yet. It then goes to the end, which
    // makes the order of choosing the order of the columns.
    const rest = state.properties.filter((chosen) => chosen !== code)
    state.properties = rest.length < state.properties.length ? rest : [...rest, code]
  }

  const appendTelemetryRow = () => recording?.rows.push(recording.row(Date.now(), board))

  async function flushTelemetryRows() {
    if (!recording?.rows.length) return
    const { log, rows } = recording
    // Polls add rows while the append is awaited, so they get a new list. If ten rows fail and two
    // came meanwhile, all twelve are kept, oldest first.
    recording.rows = []
    try {
      await log.add(`${rows.join('\n')}\n`)
      state.samplesSaved += rows.length
    } catch (error) {
      // They go out with the next flush.
      recording.rows = [...rows, ...recording.rows]
      console.error('Error appending to file:', error)
      // The log entry is made once per recording; later failures reach only the console.
      if (recording.isFailureTold) return
      recording.isFailureTold = true
      writeAppLog(i18n.getMessage('loggingErrorNotSaved'), { failure: true })
    }
  }
  /** Writes follow each other, and none overtakes. */
  const queueFlush = () => (writes = writes.then(flushTelemetryRows))

  async function openRecording(chosen: PickedFile): Promise<Recording> {
    const codes = [...state.properties]
    const log = await fileAccess.openLog(chosen)
    const columns = telemetryColumns(codes, board)
    try {
      await log.add(`${columns.telemetryCsvHeader}\n`)
    } catch (error) {
      // No `recording` exists yet, so a later stop could not close this file. `closeFile` does not
      // throw when closing fails, which lets the first error go on to the caller.
      await closeFile(log, 'Error closing file after start failure:')
      throw error
    }
    return { ...columns, codes, log, rows: [] }
  }

  async function closeFile(log: LogFile, failureText: string): Promise<boolean> {
    try {
      await log.close()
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
      const { codes, log } = (recording = await openRecording(file))
      // If the tab closed while the file was opening, the stop on unmount found no recording. It
      // is repeated here, before any interval starts.
      if (unmounted) return await stopTelemetryLogging(true)
      let polled = false
      const poll = () => {
        // The first poll only sends requests. At 100 ms, the second one records what has arrived
        // by then and asks again, so a row shows answers to earlier polls.
        if (polled) appendTelemetryRow()
        polled = true
        requestProperties(codes)
      }
      let seconds = 0
      // In a browser, a first time after five seconds, and then once a minute.
      const write = () => {
        // A costly file is written at seconds 5, 65, 125 and so on, any other at every tick. Until
        // then the rows wait in memory.
        if (!log.isCostly || ++seconds % 60 === 5) void queueFlush()
      }
      // The pilot may look at something else for an hour.
      addInterval('log_data_poll', poll, state.samplingInterval, true, 'steady')
      addInterval('write_data', write, 1000, false, 'steady')
      addEventListener('beforeunload', keepPage)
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
    // The intervals are gone by now, so no row can follow this last flush. It also waits for the
    // writes queued before it.
    await queueFlush()
    const ended = recording
    // Cleared only after the flush, which needs it, and before the close, so that a second forced
    // stop finds nothing to close again.
    recording = undefined
    if (ended) {
      const closed = await closeFile(ended.log, 'Error closing file:')
      // The pilot must not take a torso for his log.
      if (!closed || ended.rows.length > 0) showError('loggingErrorNotSaved')
    }
    removeEventListener('beforeunload', keepPage)
    state.logging = false
    state.busy = false
  }

  function toggleTelemetryLogging() {
    return state.logging ? stopTelemetryLogging() : startTelemetryLogging()
  }

  onBeforeUnmount(() => {
    // Set before the stop, for a start that is still waiting for its file.
    unmounted = true
    return stopTelemetryLogging(true)
  })

  return { state, pickTelemetryLogFile, toggleTelemetryProperty, toggleTelemetryLogging }
}

/*
 * Leads a log from the file picker to an analysis in the store, and proposes new gains when the
 * target margin changes. An import moves analysisState from importing to analyzing and then to
 * done or error. The bytes are split into segments, and the first one that yields a result wins.
 * recomputeGains works on the stored result alone and doesn't read the file again.
 */
import { fileAccess, unlessClosed } from '@/shell/files'
import { requireReadableSize } from '@/shell/files/size'
import { i18n } from '@/shell/i18n'
import { pause } from '@/shell/pause'
import { analyzeChirpLog, type AnalysisResult } from '@/autotune/analysis'
import { splitLogSegments, type LogSegment } from '@/autotune/chirpLog'
import { proposeGains, summarizeAxisGains } from '@/autotune/gainProposal'
import { applyAutotuneSliders } from './applySliders'
import { useAutotuneStore } from './store'

type AutotuneStore = ReturnType<typeof useAutotuneStore>

/** Tells the pilot what happens now, and lets the page draw it. */
async function showProgress(store: AutotuneStore, text: string) {
  store.progressMessage = text
  await pause(0)
}

/** The pilot's log, or nothing when he closed the picker. */
export async function pickAutotuneFile(store: AutotuneStore) {
  try {
    const description = i18n.getMessage('fileSystemPickerFiles', { typeof: 'BBL' })
    const extensions = ['.bbl', '.dvl', '.txt']
    return await unlessClosed(fileAccess.pickOpenFile(description, extensions, 'autotune-file'))
  } catch (error) {
    // Object() turns a thrown null or undefined into an empty object, so that taking the message
    // can't throw itself.
    const { message } = Object(error) as Partial<Error>
    // A cancelled picker counts as closing it: the state stays as it was and no error is shown.
    if (message !== 'cancelled') {
      store.analysisState = 'error'
      store.errorMessage = message ?? 'Failed to open file picker.'
    }
    return undefined
  }
}

/** The first log that holds a chirp. Throws what was wrong with the last one when none does. */
export async function analyzeLogSegments(
  bytes: Uint8Array,
  segments: LogSegment[],
  filename: string,
  store: AutotuneStore,
  targetPhaseMarginDeg: number,
): Promise<AnalysisResult | undefined> {
  // Overwritten by each later failure. If log 1 throws and log 2 merely holds no chirp, the
  // failure of log 1 is still the one thrown.
  let failure: unknown
  for (const [i, segment] of segments.entries()) {
    await showProgress(store, `Parsing log ${i + 1} of ${segments.length}...`)
    try {
      const result = analyzeChirpLog(bytes, segment, targetPhaseMarginDeg)
      // A segment without a chirp is no failure, and the search goes on.
      if (!result) continue
      return { filename, flight: { number: i + 1, count: segments.length }, ...result }
    } catch (error) {
      failure = error
    }
  }
  if (failure !== undefined) throw failure
  return undefined
}

async function importAndAnalyze(): Promise<void> {
  const store = useAutotuneStore()
  store.analysisState = 'importing'
  store.errorMessage = ''
  store.progressMessage = 'Selecting file...'
  const file = await pickAutotuneFile(store)
  if (!file) {
    // pickAutotuneFile may already have set the state to error, which has to survive this return.
    if (store.analysisState === 'importing') store.analysisState = 'idle'
    store.progressMessage = ''
    return
  }
  try {
    await showProgress(store, `Reading ${file.name}...`)
    const blob = await fileAccess.readFileAsBlob(file)
    // Comes before the whole file is read into memory.
    requireReadableSize(blob)
    const bytes = new Uint8Array(await blob.arrayBuffer())
    store.analysisState = 'analyzing'
    await showProgress(store, 'Finding log boundaries...')
    const segments = splitLogSegments(bytes)
    if (segments.length === 0) throw new Error('No log segments found in the file.')
    const result = await analyzeLogSegments(
      bytes,
      segments,
      file.name,
      store,
      store.targetPhaseMarginDeg,
    )
    if (!result) throw new Error('No chirp data found in any log segment.')
    // Replaced only on success, so a failed import leaves the earlier result in the store.
    store.analysisResult = result
    store.analysisState = 'done'
  } catch (error) {
    const { message } = Object(error) as Partial<Error>
    store.analysisState = 'error'
    store.errorMessage = typeof message === 'string' ? message : 'Analysis failed.'
  } finally {
    store.progressMessage = ''
  }
}

/** Proposes anew for another margin, from what the log has shown. */
function recomputeGains(targetPhaseMarginDeg: number) {
  const store = useAutotuneStore()
  const result = store.analysisResult
  if (!result) return
  // Only the gains are renewed; the measured responses of each axis are carried over. The margin
  // comes in as an argument and isn't written to the store, whose own value the next import uses.
  const axes = Object.entries(result.axes).map(([key, axis]) => {
    const { transferFunction, sensitivity, stepResponse } = axis
    const proposal = proposeGains(transferFunction, result.currentSliders, targetPhaseMarginDeg)
    return [key, { ...axis, gains: summarizeAxisGains(proposal, sensitivity, stepResponse) }]
  })
  // Has to be a new object, since the store's shallow ref doesn't notice changes inside the old
  // one.
  store.analysisResult = { ...result, axes: Object.fromEntries(axes) }
}

export const useAutotune = () => ({
  importAndAnalyze,
  recomputeGains,
  applyGains: applyAutotuneSliders,
})

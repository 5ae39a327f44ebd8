import { readLogFile } from '@/logviewer/model/logFile'
import { loadVideoFile } from '@/logviewer/player/playback'
import { preferences } from '@/logviewer/player/preferences'
import { useAppStore } from '@/logviewer/stores/app'
import { ConfigDefaultsLoader, loadConfigFile } from '@/logviewer/stores/configurationFiles'
import { tellFailure } from '@/logviewer/stores/failures'
import { useGraphStore } from '@/logviewer/stores/graph'
import { errorText } from '@/shell/errorText'
import { requireReadableSize } from '@/shell/files/size'
import { paced } from '@/shell/progress'
import { endOfFilm, openLogFile } from './openLog'
import { showView } from './views'
import { loadWorkspacesFile } from './workspaces/workspacesFile'

const kinds = [
  { kind: 'log', ending: /\.(bbl|txt|tml|dvl|log)$/i },
  { kind: 'video', ending: /\.(avi|mov|mp4|mpeg)$/i },
  { kind: 'workspaces', ending: /\.json$/i },
] as const

/** Of a strange name, only large files are videos. */
const smallestVideo = 10 * 2 ** 20

export const classifyViewerFile = ({ name, size }: Pick<File, 'name' | 'size'>) =>
  kinds.find(({ ending }) => ending.test(name))?.kind ?? (size < smallestVideo ? 'log' : 'video')

/** Dumps of the command line begin like this, whatever their files are called. */
const isConfigurationDump = async (file: File) =>
  /# (dump|diff)/i.test(await file.slice(0, 100).text())

/** The log file that is being read. */
let reading: AbortController | undefined
/** Choices are numbered as the pilot makes them. */
let choices = 0
/** That of the log which he wants now. */
let wanted = 0

/**
 * Gives up the log file that is being read, for a log that was chosen later. Whoever waits for it then
 * waits for ever.
 */
export function endReading(choice = ++choices) {
  wanted = choice
  reading?.abort()
  useAppStore().openingFile = undefined
}

/** Reads and opens a log file in place of the one that is still being read. */
async function readLog(file: File, choice: number) {
  requireReadableSize(file)
  // A memory card that has to wake up gives its first bytes late.
  if (choice < wanted) return
  endReading(choice)
  const own = (reading = new AbortController())
  const app = useAppStore()
  const tell = paced((percent) => {
    app.openingFile = { name: file.name, percent: Math.floor(percent) }
  })
  tell(0)
  try {
    const { bytes, index } = await readLogFile(file, own.signal, (share) => tell(100 * share))
    await endOfFilm()
    // Another one may have been chosen meanwhile.
    if (!own.signal.aborted) openLogFile(bytes, file.name, index)
  } finally {
    own.abort()
    if (reading === own) app.openingFile = undefined
  }
}

async function readViewerFile(file: File) {
  const choice = ++choices
  try {
    if (!(await isConfigurationDump(file))) {
      await readLog(file, choice)
    } else if (/default/i.test(file.name)) {
      await new ConfigDefaultsLoader(preferences).loadFile(file)
    } else {
      await loadConfigFile(file)
      useGraphStore().hasConfig = true
      showView('config')
    }
  } catch (error) {
    console.error(`blackbox-viewer: cannot read ${file.name}`, error)
    tellFailure(`${file.name} cannot be read:\n\n${errorText(error)}`)
  }
}

/** Takes logs, videos, workspaces and configuration dumps, and puts each where it belongs. */
export function loadFiles(files: Iterable<File>) {
  for (const file of files) {
    const kind = classifyViewerFile(file)
    if (kind === 'log') void readViewerFile(file)
    else if (kind === 'video') loadVideoFile(file)
    else void loadWorkspacesFile(file)
  }
}

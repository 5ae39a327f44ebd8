import { useAppStore } from '@/logviewer/stores/app'
import { ConfigDefaultsLoader, loadConfigFile } from '@/logviewer/stores/configurationFiles'
import { useGraphStore } from '@/logviewer/stores/graph'
import { errorText } from '@/shell/errorText'
import { pause } from '@/shell/pause'
import { openLogFile } from './openLog'
import { loadVideoFile } from './playback'
import { preferences } from './preferences'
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
const isConfigurationDump = (bytes: Uint8Array) =>
  /# (dump|diff)/i.test(String.fromCharCode(...bytes.subarray(0, 100)))

async function readViewerFile(file: File) {
  const graph = useGraphStore()
  const app = useAppStore()
  app.openingFile = file.name
  try {
    const bytes = new Uint8Array(await file.arrayBuffer())
    if (!isConfigurationDump(bytes)) {
      // A long log holds the page for seconds: first let it say so.
      await pause(20)
      openLogFile(bytes, file.name)
    } else if (/default/i.test(file.name)) {
      await new ConfigDefaultsLoader(preferences).loadFile(file)
    } else {
      await loadConfigFile(file)
      graph.hasConfig = true
      showView('config')
    }
  } catch (error) {
    console.error(`blackbox-viewer: cannot read ${file.name}`, error)
    alert(`${file.name} cannot be read:\n\n${errorText(error)}`)
  } finally {
    app.openingFile = ''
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

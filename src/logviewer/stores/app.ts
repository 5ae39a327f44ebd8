import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { GraphEntry } from './graphObjects'
import type { UserSettings } from './settings'

/**
 * The log viewer's frame: status texts, open dialogs, and what its buttons call. The viewer's
 * controller fills the calls when it starts; until then they are left out.
 */
export const useAppStore = defineStore('app', () => ({
  viewVideo: ref(true),
  darkThemeEnabled: ref(false),
  /** The viewer is the tab that is shown. */
  viewerActive: ref(true),
  logFilename: ref(''),
  /** The log file that is being read, and how much of it is done. */
  openingFile: shallowRef<{ name: string; percent: number }>(),
  /** The export that runs, and how much of it is done. */
  exporting: shallowRef<{ kind: 'csv' | 'gpx'; percent: number }>(),

  statusVersion: ref('-'),
  statusCells: ref(''),
  statusLooptime: ref('-'),
  statusLograte: ref('-'),
  statusLograteWarning: ref<string>(),
  statusFlightMode: ref('-'),
  statusMarkerOffset: ref('00:00.000'),
  statusViewerVersion: ref('-'),
  graphTimeDisplay: ref('1.0'),
  videoOffsetDisplay: ref('+0.0'),

  graphConfigDialogOpen: ref(false),
  headerDialogOpen: ref(false),
  settingsDialogOpen: ref(false),
  keysDialogOpen: ref(false),
  videoExportDialogOpen: ref(false),

  loadFiles: shallowRef<(files: Iterable<File>) => void>(),
  loadLogBuffer: shallowRef<(data: Uint8Array, name?: string) => void>(),
  newGraphConfig: shallowRef<(graphs: GraphEntry[], redraw: boolean) => void>(),
  exportCsv: shallowRef<() => void>(),
  exportGpx: shallowRef<() => void>(),
  exportWorkspaces: shallowRef<() => void>(),
  saveUserSettings: shallowRef<(settings: UserSettings) => void>(),
  refreshGraph: shallowRef<() => void>(),
}))

import * as playback from '@/logviewer/player/playback'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { setVideoInTime, setVideoOutTime } from '@/logviewer/stores/videoSync'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { restoreLastGraphs } from '../graphEdits'
import { toggleConfigFile, toggleHeader, toggleTable } from '../views'
import { unnamed } from '../workspaces/readWorkspaces'
import { saveWorkspace, switchWorkspace } from '../workspaces/workspaces'

interface LetterKey {
  plain?: () => void
  /** With Alt, Shift, Ctrl or Meta held. */
  modified?: (event: KeyboardEvent) => void
  /** Else the browser keeps the key while a modifier is held, and its own shortcuts work. */
  isOurs?: boolean
}

const playhead = () => useBlackboxLogStore().currentBlackboxTime

function toggleOverride(key: 'graphSmoothOverride' | 'graphExpoOverride' | 'graphGridOverride') {
  const { userSettings, saveSetting } = useSettingsStore()
  saveSetting(key, !userSettings[key])
}

/** Marks the playhead as an end of the exported video; a second time takes the mark away. */
const markEnd = (marked: number | null, mark: (time: number | null) => void) =>
  mark(marked === playhead() ? null : playhead())

/** Shows all there is around the playhead, and goes back. */
const quickZoom = () => playback.setGraphZoom(useGraphStore().graphZoom === 1 ? undefined : 1)

function saveActiveWorkspace() {
  const { workspaceGraphConfigs, activeWorkspace } = useWorkspaceStore()
  const title = workspaceGraphConfigs[activeWorkspace]?.title
  if (title !== undefined) void saveWorkspace(activeWorkspace, title)
}

const letterKeys: Readonly<Record<string, LetterKey>> = {
  i: { isOurs: true, plain: () => markEnd(usePlaybackStore().videoExportInTime, setVideoInTime) },
  o: { isOurs: true, plain: () => markEnd(usePlaybackStore().videoExportOutTime, setVideoOutTime) },
  m: {
    isOurs: true,
    plain: playback.toggleMarker,
    modified: ({ altKey }) => (altKey ? playback.logSmartSync() : playback.toggleMarker()),
  },
  c: { plain: toggleConfigFile },
  a: {
    plain: () => useGraphStore().toggleAnalyser(),
    modified: () => useGraphStore().toggleAnalyserFullscreen(),
  },
  h: { plain: toggleHeader },
  t: { plain: toggleTable },
  w: {
    modified({ shiftKey }) {
      if (shiftKey) useWorkspaceStore().showDefaultMenu = true
    },
  },
  f: { plain: () => useGraphStore().toggleFullscreen() },
  z: {
    isOurs: true,
    plain: quickZoom,
    modified: ({ ctrlKey }) => (ctrlKey ? restoreLastGraphs() : quickZoom()),
  },
  s: {
    isOurs: true,
    plain: () => toggleOverride('graphSmoothOverride'),
    modified({ shiftKey }) {
      if (shiftKey) saveActiveWorkspace()
    },
  },
  x: { isOurs: true, plain: () => toggleOverride('graphExpoOverride') },
  g: { isOurs: true, plain: () => toggleOverride('graphGridOverride') },
}

/** The letter on a key; on a keyboard of another script, and for what Alt makes of it, its place. */
const letterOf = ({ key, code }: KeyboardEvent): string =>
  (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase()

type NavigationKey = (event: KeyboardEvent) => void

/** Shift zooms, else the playhead steps. */
const arrow =
  (direction: 1 | -1): NavigationKey =>
  ({ shiftKey, altKey }) => {
    const jump = direction < 0 ? playback.logJumpBack : playback.logJumpForward
    if (shiftKey) playback.setGraphZoom(useGraphStore().graphZoom + direction * (altKey ? 25 : 10))
    else jump(undefined, altKey)
  }

const navigationKeys: Readonly<Record<string, NavigationKey>> = {
  Space: playback.logPlayPause,
  ArrowLeft: arrow(-1),
  ArrowRight: arrow(1),
  PageUp: () => playback.logJumpBack(0.25),
  PageDown: () => playback.logJumpForward(0.25),
  Home: playback.logJumpStart,
  End: playback.logJumpEnd,
}

/** Bookmarks with Alt, workspaces without. */
function pressDigit(digit: number, { altKey, shiftKey }: KeyboardEvent) {
  const workspaces = useWorkspaceStore()
  const { bookmarkTimes, workspaceGraphConfigs } = workspaces
  if (!altKey) {
    if (shiftKey) void saveWorkspace(digit, workspaceGraphConfigs[digit]?.title || unnamed)
    else switchWorkspace(digit)
  } else if (!shiftKey) {
    workspaces.gotoBookmark?.(digit)
  } else {
    if (digit === 0) workspaces.bookmarkTimes = []
    else bookmarkTimes[digit] = bookmarkTimes[digit] == null ? playhead() : null
    playback.invalidateGraph()
  }
}

const isIn = (event: Event, selector: string) =>
  event.target instanceof Element && event.target.closest(selector) !== null

/** What one types into; sliders and switches are inputs, too, but take no text. */
const isTyping = (event: Event) =>
  isIn(
    event,
    'textarea, select, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=button], [type=file])',
  )

const isListening = () =>
  useAppStore().viewerActive && !playback.isViewerBorrowed() && useGraphStore().graph !== undefined

export function onViewerKey(event: KeyboardEvent) {
  // A control that has used the key, such as a slider its arrows, keeps it.
  if (!isListening() || event.defaultPrevented) return
  if (isTyping(event)) {
    const isCommitted = event.key === 'Enter' && !isIn(event, '[role=dialog]')
    if (isCommitted && event.target instanceof HTMLInputElement) event.target.blur()
    return
  }
  if (isIn(event, '[role=dialog], [role=menu], [role=listbox]')) return

  const { code, altKey, shiftKey, ctrlKey, metaKey } = event
  if (code.startsWith('Digit')) {
    event.preventDefault()
    return pressDigit(Number(code.slice(5)), event)
  }
  const letter = letterKeys[letterOf(event)]
  if (letter) {
    const isModified = altKey || shiftKey || ctrlKey || metaKey
    if (letter.isOurs || !isModified) event.preventDefault()
    if (isModified) letter.modified?.(event)
    else letter.plain?.()
    return
  }
  const graph = useGraphStore()
  const leaveFullscreen =
    code === 'Escape' && graph.isFullscreen ? graph.toggleFullscreen : undefined
  const navigate = leaveFullscreen ?? navigationKeys[code]
  if (!navigate) return
  event.preventDefault()
  navigate(event)
}

/** On a control that would open a menu, Space still plays; it must be caught before that control. */
export function onSpaceFirst(event: KeyboardEvent) {
  if (event.code !== 'Space' || !isListening() || isTyping(event)) return
  const opener =
    event.target instanceof Element
      ? event.target.closest<HTMLElement>('[aria-haspopup=menu], [role=combobox]')
      : null
  if (!opener) return
  event.preventDefault()
  event.stopPropagation()
  opener.blur()
  playback.logPlayPause()
}

import { isDrawable } from '@/logviewer/graphs/graphConfig'
import type { GraphEntry } from '@/logviewer/stores/graphObjects'
import type { Workspace, WorkspaceList } from '@/logviewer/stores/workspace'
import { isRecord } from '@/shell/unknown'
import { builtInWorkspaces } from './builtInWorkspaces'

export const unnamed = 'Unnamed'

const isListOf = <T>(value: unknown, isItem: (item: unknown) => item is T): value is (T | null)[] =>
  Array.isArray(value) && value.every((item) => item === null || isItem(item))

const isWorkspace = (value: unknown): value is Workspace =>
  isRecord(value) && Array.isArray(value.graphConfig)

const isHeaderLayout = (value: unknown): boolean =>
  isRecord(value) &&
  ['hiddenGroups', 'hiddenFields', 'paneOrder'].every(
    (part) => Object.hasOwn(value, part) && Array.isArray(value[part]),
  )

/** The form before workspaces had titles: they take that of their first graph. */
const upgrade = (graphConfigs: (GraphEntry[] | null)[]): WorkspaceList =>
  graphConfigs.map(
    (graphConfig) => graphConfig && { title: graphConfig[0]?.label ?? unnamed, graphConfig },
  )

const isGraphList = (value: unknown): value is GraphEntry[] => Array.isArray(value)

interface FileContent {
  workspaces: WorkspaceList
  headerLayout?: unknown
  isOld?: boolean
}

/** Workspaces in any of the forms that were ever written. Throws when it is none of them. */
export function readWorkspaces(content: unknown): FileContent {
  if (
    isRecord(content) &&
    (Object.hasOwn(content, 'version') || Object.hasOwn(content, 'workspaces'))
  ) {
    const { version, workspaces, headerLayout } = content
    if (version !== 2 || !isListOf(workspaces, isWorkspace))
      throw new Error('Invalid workspace file structure')
    if (headerLayout !== undefined && !isHeaderLayout(headerLayout))
      throw new Error('Invalid workspace header layout')
    return { workspaces, headerLayout }
  }
  if (isRecord(content) && Array.isArray(content.graphConfig)) {
    if (!isListOf(content.graphConfig, isGraphList))
      throw new Error('Invalid original workspace file structure')
    return { workspaces: upgrade(content.graphConfig), isOld: true }
  }
  if (!isListOf(content, isWorkspace)) throw new Error('Unsupported workspace file structure')
  return { workspaces: content }
}

export const canDraw = (workspace: Workspace | null) =>
  !workspace || (workspace.graphConfig.every(isRecord) && isDrawable(workspace.graphConfig))

/** The workspaces of the last start. One that cannot be drawn takes no other along. */
export function restoreWorkspaces(stored: unknown): WorkspaceList {
  try {
    return readWorkspaces(stored).workspaces.map((one) => (canDraw(one) ? one : null))
  } catch {
    // None yet, or nothing of ours.
    return builtInWorkspaces.marrowick
  }
}

/*
 * Moves workspaces and the header layout between the app and a JSON file. Loading parses and
 * checks the whole file, then asks the pilot, and only then changes anything. Saving picks the
 * target first and then gathers the content. Errors on either path end in a message to the pilot
 * instead of reaching the caller.
 */
import { applyHeaderLayout, getHeaderLayout } from '@/logviewer/graphs/headerLayout'
import { tellFailure } from '@/logviewer/stores/failures'
import { errorText } from '@/shell/errorText'
import { fileAccess, unlessClosed } from '@/shell/files'
import { canDraw, readWorkspaces } from './readWorkspaces'
import { mayReplaceAll, readAnew, replaceWorkspaces } from './workspaces'

/** Takes over the workspaces of a file, or nothing at all. */
export async function loadWorkspacesFile(file: File) {
  try {
    const { workspaces, headerLayout, isOld } = readWorkspaces(JSON.parse(await file.text()))
    if (!workspaces.every(canDraw)) throw new Error('A workspace cannot be drawn')
    // Asked after the checks, so nobody has to decide about a file that is refused anyway. A
    // refusal by the pilot ends without a message.
    if (!(await mayReplaceAll('The file'))) return
    if (isOld) alert('Old Workspace format. Upgrading...')
    if (headerLayout) applyHeaderLayout(headerLayout)
    replaceWorkspaces(workspaces)
  } catch (error) {
    console.warn('Failed to load workspace file:', error)
    tellFailure('Invalid workspace file. No settings were changed.')
    // Without this return, the success message below would follow the failure.
    return
  }
  alert('Workspaces Loaded')
}

export async function saveWorkspacesFile() {
  try {
    const id = 'blackbox-workspace-file'
    const file = await unlessClosed(
      fileAccess.pickSaveFile('workspaces.json', 'Workspaces file', '.json', id),
    )
    // No file means that nothing was chosen, which is no failure and needs no message.
    if (!file) return
    const content = {
      version: 2,
      workspaces: await readAnew(),
      headerLayout: getHeaderLayout(),
    }
    await fileAccess.writeFile(file, JSON.stringify(content, null, 4))
  } catch (error) {
    tellFailure(`The workspaces could not be saved:\n\n${errorText(error)}`)
  }
}

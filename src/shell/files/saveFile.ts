import { fileAccess, type FileData, unlessClosed } from '.'
import { errorText } from '../errorText'
import { i18n, t } from '../i18n'
import { writeAppLog } from '../log/store'

interface Wanted {
  /** Suggested to the pilot. */
  name: string
  /** The file's ending, in capitals. */
  type: string
  /** Under this id the folder is remembered. */
  pickerId?: string
  content: () => FileData
}

/**
 * Keeps something in a file where the pilot wants it. Gives its name, once he has it; a file that
 * could not be written is told to him.
 */
export async function saveFile({
  name,
  type,
  pickerId,
  content,
}: Wanted): Promise<string | undefined> {
  const description = t('fileSystemPickerFiles', { typeof: type })
  const extension = `.${type.toLowerCase()}`
  try {
    const picking = fileAccess.pickSaveFile(name, description, extension, pickerId)
    const file = await unlessClosed(picking)
    if (file) await fileAccess.writeFile(file, content())
    return file?.name
  } catch (error) {
    console.error(`${name} was not saved:`, error)
    const text = i18n.getMessage('fileNotSaved', { name, reason: errorText(error) })
    writeAppLog(text, { failure: true })
    return undefined
  }
}

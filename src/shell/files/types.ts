/** File types as each platform's pickers want them. */

export const extensionMimeTypes: Readonly<Record<string, string>> = {
  '.txt': 'text/plain',
  '.json': 'application/json',
  '.hex': 'application/octet-stream',
  '.uf2': 'application/octet-stream',
  '.bin': 'application/octet-stream',
  '.bbl': 'application/octet-stream',
  '.dvl': 'application/octet-stream',
  '.tml': 'application/octet-stream',
  '.log': 'text/plain',
  '.mcm': 'application/octet-stream',
  '.png': 'image/png',
  '.bmp': 'image/bmp',
  '.gpx': 'application/gpx+xml',
  '.lua': 'text/plain',
  '.csv': 'text/csv',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
}

const anyType = '*/*'

const dotted = (extension: string) => (extension.startsWith('.') ? extension : `.${extension}`)

/**
 * Each extension with its dot, in lower and in upper case: pickers tell them apart. All other
 * functions want their extensions like this.
 */
export function normalizeExtensions(extensions: string | readonly string[] = []): string[] {
  const all = [extensions].flat().filter((extension) => extension !== '')
  return [...new Set(all.map(dotted).flatMap((each) => [each.toLowerCase(), each.toUpperCase()]))]
}

export const mimeForExtension = (extension = '') =>
  extensionMimeTypes[dotted(extension.toLowerCase())] ?? anyType

/** The same where a file needs a type of its own, as a download does. */
export function mimeForDownload(extension?: string): string {
  const type = mimeForExtension(extension)
  return type === anyType ? 'application/octet-stream' : type
}

/**
 * What a file input offers. iPhones and iPads would gray out every file whose extension they don't know,
 * as `.bbl`: there, the pilot may choose any.
 */
export const inputAccept = (extensions: string[]) =>
  CSS.supports('-webkit-touch-callout', 'none') ? '' : extensions.join(',')

/** The type list of the browser's pickers; none lets the pilot choose any file. */
export function pickerAcceptTypes(description: string, extensions: string[]) {
  const accept: Record<string, string[]> = {}
  for (const extension of extensions) {
    const sameType = (accept[mimeForDownload(extension)] ??= [])
    sameType.push(extension)
  }
  return extensions.length > 0 ? [{ description, accept }] : undefined
}

/** The filters of the desktop shell's dialogs, which want extensions without their dots. */
export function dialogFilters(description: string, extensions: string[], withUpperCase = true) {
  const offered = extensions
    .filter((extension) => withUpperCase || extension === extension.toLowerCase())
    .map((extension) => extension.slice(1))
  return offered.length > 0 ? [{ name: description || 'Files', extensions: offered }] : undefined
}

/** A suggested name with the first of the extensions, unless it has one. */
export function nameWithExtension(name: string, extensions: string[]): string {
  if (name.includes('.')) return name
  return (name || 'download') + (extensions[0] ?? '')
}

/** What follows the last dot; the whole name when there is none. */
export const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1)

const lastSeparator = (path: string) => Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))

export const pathBaseName = (path: string) => path.slice(lastSeparator(path) + 1) || path

/** The folder of a path: with its separator for a root ("/", "C:\"), else without. */
export function pathDirName(path: string): string {
  const end = lastSeparator(path)
  const isRoot = /^([a-z]:)?[\\/]$/i.test(path.slice(0, end + 1))
  return path.slice(0, isRoot ? end + 1 : Math.max(end, 0))
}

export function joinFolderAndName(folder: string | undefined, name: string): string {
  if (!folder) return name
  const separator = folder.includes('\\') ? '\\' : '/'
  return folder + (folder.endsWith(separator) ? '' : separator) + name
}

/** Changes, in place, to lists of names that differ from one firmware version to the next. */

/** Without the anchor, the name goes to the front. */
export function insertAfter(list: string[], anchor: string, name: string) {
  if (!list.includes(name)) list.splice(list.indexOf(anchor) + 1, 0, name)
}

/** Without the anchor, nothing happens. */
export function insertAllAfter(list: string[], anchor: string, names: readonly string[]) {
  if (!list.includes(anchor)) return
  const missing = names.filter((name) => !list.includes(name))
  list.splice(list.indexOf(anchor) + 1, 0, ...missing)
}

export function appendIfMissing(list: string[], name: string) {
  if (!list.includes(name)) list.push(name)
}

export function replaceItem(list: string[], oldName: string, newName: string) {
  if (list.includes(oldName)) list[list.indexOf(oldName)] = newName
}

export function removeItem(list: string[], name: string) {
  if (list.includes(name)) list.splice(list.indexOf(name), 1)
}

/** Chromium hands over no more at once. */
const limit = 2 ** 31 - 2 ** 21

export function requireReadableSize({ size }: Blob) {
  if (size > limit) throw new Error('The file is too large. The limit is 2 GB.')
}

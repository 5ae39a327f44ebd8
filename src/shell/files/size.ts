/** Browsers hand over no more at once, and then speak of missing permissions. */
export function requireReadableSize({ size }: Blob) {
  if (size >= 2 ** 31) throw new Error('The file is too large. The limit is 2 GB.')
}

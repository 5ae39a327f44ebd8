/** The files that the pilot has chosen in an input, where he can then choose the same ones again. */
export function takeFiles({ target }: Event): File[] {
  const input = target as HTMLInputElement
  const files = [...(input.files ?? [])]
  input.value = ''
  return files
}

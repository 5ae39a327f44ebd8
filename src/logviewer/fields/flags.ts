type Names = readonly (string | null)[]

/** The names of a mask's set bits, lowest first. */
export function setBitNames(mask: number, names: Names): string[] {
  const bits = Array.from({ length: 32 }, (_, bit) => bit).filter((bit) => (mask >>> bit) & 1)
  return bits.map((bit) => names[bit] ?? `bit ${bit}`)
}

export const presentFlags = (mask: number, names: Names): string =>
  (mask > 0 && setBitNames(mask, names).join('|')) || '0'

/** Which of the named bits went on or off. */
export function presentChangeEvent(newMask: number, oldMask: number, names: readonly string[]) {
  const changes = names
    .slice(0, 32)
    .map((name, bit) => ({ name, on: (newMask >>> bit) & 1, was: (oldMask >>> bit) & 1 }))
    .filter(({ on, was }) => on !== was)
  return changes.map(({ name, on }) => `${name} ${on ? 'ON' : 'OFF'}`).join('|') || ' | ACRO'
}

export const presentEnum = (value: number, names: readonly string[]): string | number =>
  names[value] ?? value

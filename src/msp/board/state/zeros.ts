/** A record of numbers that are 0 until the board reports them. */
export const zeros = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, 0])) as Record<Name, number>

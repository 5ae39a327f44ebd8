/*
 * Keeps which cells are selected and applies each choice of the pilot to the lights in them. The
 * cells belong to the caller's grid and are changed in place, while `shown` holds what the
 * controls display. A selection is first set with `select`, as often as it changes, and then
 * closed with `finishSelection`, which numbers lights in wiring mode and loads `shown` from the
 * last cell. Later choices write to `shown` and to the lights alike.
 */
import { reactive, shallowRef } from 'vue'
import { LED_FUNCTION_BITS } from '@/msp/messages/ledStripWord'
import {
  baseFunctionOf,
  emptyCell,
  getNextWireNumber,
  lightsOf,
  withBaseFunction,
  withLetter,
} from './ledGrid'
import type { LedCell } from './ledGrid'

/** These two cannot shine together. */
const exclusive: Record<string, string> = { o: 'b', b: 'o' }

/**
 * Both are functions, so that each use sees the grid and the length of that moment.
 */
interface Strip {
  grid: () => LedCell[]
  /** How many lights the board can drive. */
  length: () => number
}

export type LedSelection = ReturnType<typeof useLedSelection>

/** What the pilot does with the lights that he has selected. */
export function useLedSelection({ grid, length }: Strip) {
  // Only a new set is noticed, so replace it and do not add to it. Its order is the order of
  // wiring.
  const selected = shallowRef<ReadonlySet<number>>(new Set())
  /** What the controls show: how the light that was selected last is set, and what was chosen since. */
  const shown = reactive({
    base: '',
    letters: [] as string[],
    directions: [] as string[],
    colorIndex: 0,
  })

  // These come in the order of the grid, not of selection, which is why wiring walks the set
  // itself.
  const cells = () => grid().filter((_, index) => selected.value.has(index))
  const lights = () => cells().flatMap(lightsOf)

  /** The selection stands. In wiring mode its lights get their numbers, in the order of selection. */
  function finishSelection(isWiring: boolean) {
    let last: LedCell | undefined
    for (const index of selected.value) {
      last = grid()[index]
      // A light that has a number keeps it, and an index outside the grid is passed over.
      if (!isWiring || last?.wireNumber !== null) continue
      // Looked up anew for each light, as the last one may have filled a gap: with 0 and 2 taken,
      // two new lights get 1 and 3.
      const next = getNextWireNumber(grid())
      // With room for 4 lights the highest number is 3; further cells stay without one.
      if (next < length()) last.wireNumber = next
    }
    // After an empty selection the controls stay as they were.
    if (!last) return
    shown.base = baseFunctionOf(last)
    shown.letters = withBaseFunction(last.functions, '')
    shown.directions = [...last.directions]
    shown.colorIndex = last.colorIndex
  }

  function chooseFunction(base: string) {
    shown.base = base
    for (const light of lights()) {
      // A cell without a number takes no function, while letters, directions and colours do reach
      // it.
      if (light.wireNumber === null) continue
      light.functions = withBaseFunction(light.functions, base)
      // Bits for a function without a letter must go, or they would stand beside the new one.
      // Other unnamed bits stay.
      if (light.unnamed) light.unnamed &= ~LED_FUNCTION_BITS
    }
  }

  /** A modifier or an overlay. */
  function switchLetter(letter: string, isOn: boolean) {
    const other = isOn && exclusive[letter]
    // The call with `false` looks for no counterpart, so this goes one step deep.
    if (other && shown.letters.includes(other)) switchLetter(other, false)
    shown.letters = withLetter(shown.letters, letter, isOn)
    for (const light of lights()) light.functions = withLetter(light.functions, letter, isOn)
  }

  function toggleDirection(direction: string) {
    // The controls decide for all: lights that differed before end up alike.
    const isOn = !shown.directions.includes(direction)
    shown.directions = withLetter(shown.directions, direction, isOn)
    for (const light of lights()) light.directions = withLetter(light.directions, direction, isOn)
  }

  function chooseColor(colorIndex: number) {
    shown.colorIndex = colorIndex
    for (const light of lights()) light.colorIndex = colorIndex
  }

  function clear(some: LedCell[]) {
    for (const cell of some) {
      // emptyCell has none of these three, so assigning it would leave them in place.
      delete cell.parameters
      delete cell.unnamed
      delete cell.others
      Object.assign(cell, emptyCell())
    }
    // The colour is left out, so the controls go on showing the last one.
    Object.assign(shown, { base: '', letters: [], directions: [] })
  }
  function unwire(some: LedCell[]) {
    for (const cell of some) {
      // Function, directions and colour stay, so the cell can be wired again. Its further lights
      // must go, as their own numbers would keep them on the strip.
      cell.wireNumber = null
      delete cell.others
    }
  }

  return {
    selected,
    shown,
    select(cells: ReadonlySet<number>) {
      selected.value = cells
    },
    finishSelection,
    chooseFunction,
    switchLetter,
    toggleDirection,
    chooseColor,
    clearSelected: () => clear(cells()),
    clearAll() {
      clear(grid())
      selected.value = new Set()
    },
    unwireSelected: () => unwire(cells()),
    unwireAll: () => unwire(grid()),
  }
}

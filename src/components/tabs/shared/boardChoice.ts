import { computed, shallowRef } from 'vue'
import { CliRefusal } from '@/msp/cli/cliSettings'

/** What the pilot has chosen for a setting, beside what the board has. `send` tells the board. */
export function useBoardChoice<Value>(none: Value, send: (value: Value) => Promise<unknown>) {
  const loaded = shallowRef(none)
  const selected = shallowRef(none)
  /** The board may have taken a value, but its answer was lost. */
  let isUnsure = false
  return {
    selected,
    changed: computed(() => selected.value !== loaded.value),
    take(value = none) {
      loaded.value = selected.value = value
      isUnsure = false
    },
    /** Goes back to what the board has. */
    drop() {
      selected.value = loaded.value
    },
    /** Gives what writes the choice of this moment, and tells whether there was something to write. */
    hold() {
      const value = selected.value
      return async (): Promise<boolean> => {
        if (value === loaded.value && !isUnsure) return false
        await send(value).catch((error) => {
          isUnsure ||= !(error instanceof CliRefusal)
          throw error
        })
        loaded.value = value
        isUnsure = false
        return true
      }
    },
  }
}

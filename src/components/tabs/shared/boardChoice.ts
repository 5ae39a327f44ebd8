import { computed, shallowRef } from 'vue'
import { CliRefusal } from '@/msp/cli/cliSettings'

/** What the pilot has chosen for a setting, beside what the board has. */
export function useBoardChoice<Value>(none: Value) {
  const loaded = shallowRef(none)
  const selected = shallowRef(none)
  /** What was chosen when the save began; the pilot may choose again before it gets here. */
  let held: Value | undefined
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
    hold() {
      held = selected.value
    },
    /** Gives whether there was something to write. */
    async write(send: (value: Value) => Promise<unknown>): Promise<boolean> {
      const value = held ?? selected.value
      held = undefined
      if (value === loaded.value && !isUnsure) return false
      await send(value).catch((error) => {
        isUnsure ||= !(error instanceof CliRefusal)
        throw error
      })
      loaded.value = value
      isUnsure = false
      return true
    },
  }
}

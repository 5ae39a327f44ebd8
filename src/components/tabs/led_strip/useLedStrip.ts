/*
 * Brings the LED strip from the board into a working copy for the tab, and back again on saving.
 * Loading fills the store, from which `readSettings` makes the copy that the pilot edits; saving
 * writes the copy to the store and sends it from there. Brightness and rainbow values take a
 * faster way: each change goes out at once through `newestOnly`, and a save waits until the newest
 * has arrived.
 */
import { computed } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_46 } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { read, runIgnoringCancel, send } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { buildGridFromLedStrip, buildLedStripFromGrid } from './ledGrid'
import { newestOnly } from './newestOnly'

/** The tab's working copy. */
const readSettings = (board: FlightController) => ({
  grid: buildGridFromLedStrip(board.ledStrip),
  colors: board.ledColors.map((color) => ({ ...color })),
  modeColors: board.ledModeColors.map((entry) => ({ ...entry })),
  // A board that was never set up tells 0 for all three.
  configValues: {
    brightness: board.ledConfigValues.brightness || 50,
    rainbow_delta: board.ledConfigValues.rainbow_delta || 0,
    rainbow_freq: board.ledConfigValues.rainbow_freq || 1,
  },
})
export type LedSettings = ReturnType<typeof readSettings>

/** Loads and saves the strip. */
export function useLedStrip() {
  const board = useFlightControllerStore()
  const isNewer = () => board.isApiVersionSupported(API_VERSION_1_46)
  // Both are needed: the version alone does not mean that the board answers this request.
  const hasConfigValues = computed(
    () => isNewer() && board.tells(MspCode.MSP2_GET_LED_STRIP_CONFIG_VALUES),
  )

  const { frame, settings } = useSettingsTab({
    content: 'LED strip data',
    async load() {
      await read([
        MspCode.MSP_LED_STRIP_CONFIG,
        MspCode.MSP_LED_COLORS,
        MspCode.MSP_LED_STRIP_MODECOLOR,
      ])
      // The store keeps them from one board to the next.
      board.ledConfigValues = {}
      // Older boards are not asked, so the defaults of `readSettings` stand in for the values
      // cleared above.
      if (isNewer()) await read([MspCode.MSP2_GET_LED_STRIP_CONFIG_VALUES])
    },
    copy: () => readSettings(board),
    async send({ grid, colors, modeColors }: LedSettings) {
      // The length is that of the strip the board gave, read before it is replaced, so the number
      // of slots stays the same.
      board.ledStrip = buildLedStripFromGrid(grid, board.ledStrip.length)
      board.ledColors = colors.map((color) => ({ ...color }))
      board.ledModeColors = modeColors.map((entry) => ({ ...entry }))
      // `send` gets only a code, so the store must hold the new values before this.
      await send(MspCode.MSP_SET_LED_STRIP_CONFIG)
      // A board that gave no palette is not sent an empty one.
      if (colors.length > 0) await send(MspCode.MSP_SET_LED_COLORS)
      await send(MspCode.MSP_SET_LED_STRIP_MODECOLOR)
      // Waits for a value still on its way and repeats one that failed. If none is due, nothing is
      // sent.
      await configValues.settle()
    },
    restarts: false,
  })

  // Reads the settings at the moment of sending, so a request that had to wait carries the newest
  // values, all three together.
  const configValues = newestOnly(() => {
    board.ledConfigValues = { ...settings.value.configValues }
    return send(MspCode.MSP2_SET_LED_STRIP_CONFIG_VALUES)
  })

  /** Goes to the board at once, so that the pilot sees it on his craft. Only a save makes it last. */
  function updateLedConfigValue(key: keyof LedSettings['configValues'], value: number) {
    // Must come before the update, which may send at once.
    settings.value.configValues[key] = value
    // A failure only warns here; the value stays due and goes out with the next change or save.
    void runIgnoringCancel(configValues.update, (error) =>
      console.warn('The strip does not show the new value yet:', error),
    )
  }

  return { frame, settings, hasConfigValues, updateLedConfigValue }
}

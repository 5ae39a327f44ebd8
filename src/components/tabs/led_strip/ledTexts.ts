/*
 * Ties the letters and numbers that lights are stored with to the text keys, icons and marks that
 * stand for them. A light keeps its base function, modifiers and overlays in one list of letters,
 * and its directions in another. The colours of states are found by a pair of mode and direction,
 * which getModeColor and setModeColor in ledGrid look up. The entries are constants; what a pilot
 * chooses is kept in the cells of the grid.
 */
import type { TextKeyWith } from '@/shell/i18n'

/** What the letters of a light stand for. */

interface Choice {
  /**
   * One character, as it stands in a cell's `functions` or `directions`.
   */
  letter: string
  /**
   * A key for the translations, not the words themselves.
   */
  text: TextKeyWith
}

/**
 * These letters share a list with those of `modifiers` and `overlays`, so none may occur twice
 * among the three. Directions have a list of their own, which is why 'e', 's' and 'u' can mean
 * something else there. withBaseFunction puts the chosen one first and drops any other base
 * function.
 */
export const baseFunctions: (Choice & { icon: string })[] = [
  { letter: 'c', text: 'ledStripFunctionColorOption', icon: 'i-lucide-palette' },
  { letter: 'f', text: 'ledStripFunctionModesOption', icon: 'i-lucide-plane' },
  { letter: 'a', text: 'ledStripFunctionArmOption', icon: 'i-lucide-lock' },
  { letter: 'l', text: 'ledStripFunctionBatteryOption', icon: 'i-lucide-battery-medium' },
  { letter: 's', text: 'ledStripFunctionRSSIOption', icon: 'i-lucide-signal' },
  { letter: 'g', text: 'ledStripFunctionGPSOption', icon: 'i-lucide-satellite' },
  { letter: 'r', text: 'ledStripFunctionRingOption', icon: 'i-lucide-loader-circle' },
  { letter: 'p', text: 'ledStripFunctionGPSBarOption', icon: 'i-lucide-map-pin' },
  { letter: 'e', text: 'ledStripFunctionBatteryBarOption', icon: 'i-lucide-battery-charging' },
  { letter: 'u', text: 'ledStripFunctionAltitudeOption', icon: 'i-lucide-mountain' },
]

/**
 * 'o' and 'b' exclude each other: switchLetter turns one off when the other goes on. In ledGrid,
 * areModifiersActive holds for the functions 'c', 'a' and 'f' alone.
 */
export const modifiers: Choice[] = [
  { letter: 't', text: 'ledStripThrottleHue' },
  { letter: 'o', text: 'ledStripLarsonOverlay' },
  { letter: 'b', text: 'ledStripBlinkAlwaysOverlay' },
  { letter: 'y', text: 'ledStripRainbowOverlay' },
]
/**
 * Not every function goes with each of these: isWarningActive is false for 'l', 's' and 'g', and
 * isVtxActive follows the modifiers. Without a function, both are false.
 */
export const overlays: Choice[] = [
  { letter: 'w', text: 'ledStripWarningsOverlay' },
  { letter: 'i', text: 'ledStripIndecatorOverlay' },
  { letter: 'v', text: 'ledStripVtxOverlay' },
]

/** In the order of the board's numbers. */
export const directions: Choice[] = [
  { letter: 'n', text: 'ledStripDirN' },
  { letter: 'e', text: 'ledStripDirE' },
  { letter: 's', text: 'ledStripDirS' },
  { letter: 'w', text: 'ledStripDirW' },
  { letter: 'u', text: 'ledStripDirU' },
  { letter: 'd', text: 'ledStripDirD' },
]

/** The marks by which modifiers and overlays are known on the plan and beside their switches. */
export const markColors: Record<string, string> = {
  t: 'var(--color-channel-4)',
  o: 'var(--color-channel-1)',
  b: 'var(--color-channel-3)',
  y: 'var(--color-channel-9)',
  w: 'var(--color-channel-10)',
  i: 'var(--color-channel-2)',
  v: 'var(--color-channel-16)',
}

/** Of the palette that the board comes with. */
export const colorNames = [
  'colorBlack',
  'colorWhite',
  'colorRed',
  'colorOrange',
  'colorYellow',
  'colorLimeGreen',
  'colorGreen',
  'colorMintGreen',
  'colorCyan',
  'colorLightBlue',
  'colorBlue',
  'colorDarkViolet',
  'colorMagenta',
  'colorDeepPink',
  'colorBlack',
  'colorBlack',
] as const

/** A colour that the board shows in some state. */
export interface ColorSlot {
  /**
   * Together with `direction` this is the key of a colour; both must match an entry of the board.
   * Where none does, getModeColor gives 3 and setModeColor returns false.
   */
  mode: number
  /**
   * Not always a direction of the craft: under mode 6 the numbers tell states apart, such as 0 for
   * disarmed and 1 for armed.
   */
  direction: number
  label: TextKeyWith
  title?: TextKeyWith
}

/**
 * Their places run from 0 to 5 and end where the modes of `specialColors` and `hueChannel` begin,
 * at 6 and 7.
 */
export const flightModes = [
  'ledStripModeColorsModeOrientation',
  'ledStripModeColorsModeHeadfree',
  'ledStripModeColorsModeHorizon',
  'ledStripModeColorsModeAngle',
  'ledStripModeColorsModeMag',
  'ledStripModeColorsModeBaro',
] as const

/** By the function that shows them. */
export const specialColors: Record<string, ColorSlot[]> = {
  a: [
    { mode: 6, direction: 0, label: 'ledStripModeColorsModeDisarmed', title: 'colorGreen' },
    { mode: 6, direction: 1, label: 'ledStripModeColorsModeArmed', title: 'colorBlue' },
  ],
  g: [
    { mode: 6, direction: 5, label: 'ledStripModeColorsModeGPSNoSats', title: 'colorRed' },
    { mode: 6, direction: 6, label: 'ledStripModeColorsModeGPSNoLock', title: 'colorOrange' },
    { mode: 6, direction: 7, label: 'ledStripModeColorsModeGPSLocked', title: 'colorGreen' },
  ],
}

/** Where the board keeps the channel that the hue follows. */
export const hueChannel = { mode: 7, direction: 0 }

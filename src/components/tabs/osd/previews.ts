/*
 * Describes what each OSD element looks like in the preview, as fixed shapes or as functions of
 * the OSD settings, the variant and the flight controller's data. Texts name their icons in
 * braces, and the OSD store replaces those with characters of the font when a preview is a single
 * string. Shapes made of single cells carry the font places directly and go through one grid
 * helper. Nothing is kept between calls, so a function gives its current look each time it is run.
 */
import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import type { OsdConfig } from './osdConfig'
import { osdSymbols as symbols } from './symbols'

/** One character of the font, in columns and rows from where its element stands. */
export interface SymbolCell {
  x: number
  y: number
  sym: number
}

/** What an element looks like: a text, several below each other, or single characters. */
export type Preview = string | readonly string[] | readonly SymbolCell[]

/** Gives nothing for a variant or a timer that it does not know. */
export type Draw = Preview | ((osd: OsdConfig, variant: number) => Preview | undefined)

/** Its link quality has two parts. */
export function isCrsfReceiver(): boolean {
  // The provider is an index into the list of receiver types, so the comparison is by name and not
  // by number.
  const { getSerialRxTypes, rxConfig } = useFlightControllerStore()
  return getSerialRxTypes()[rxConfig.serialrx_provider] === 'CRSF'
}

const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => from + i)

/**
 * Goes row by row. Where the callback gives undefined no cell is made, so whatever lies beneath
 * still shows there, whereas a blank symbol would cover it.
 */
const grid = (xs: number[], ys: number[], symbolAt: (x: number, y: number) => number | undefined) =>
  ys.flatMap((y) =>
    xs.flatMap((x) => {
      const sym = symbolAt(x, y)
      return sym === undefined ? [] : { x, y, sym }
    }),
  )

/**
 * From 0 up to count - 1.
 */
const pick = (count: number) => Math.floor(Math.random() * count)

/** For elements of which each variant shows something else. */
export const byVariant =
  (...previews: string[]): Draw =>
  (_, variant) =>
    previews[variant]

/**
 * Unit mode 0 shows Fahrenheit, rounded down: 21 degrees become 69.8 and show as 69. Any other
 * mode, also one not known yet, shows Celsius.
 */
export const temperature =
  (prefix: string, celsius: number): Draw =>
  ({ unitMode }) =>
    unitMode === 0
      ? `${prefix}{TEMPERATURE}${Math.floor((celsius * 9) / 5 + 32)}{TEMP_F}`
      : `${prefix}{TEMPERATURE}${celsius}{TEMP_C}`

/**
 * Indexed by the source of a timer, and the digits below by its precision. A number outside either
 * list leaves that part out of the text.
 */
const timerIcons = ['{ON_M}', '{FLY_M}', '{FLY_M}', '{ON_M}']
const timerDigits = ['00:00', '00:00.00', '00:00.0']

export const timer =
  (index: number): Draw =>
  ({ timers }) => {
    // A timer that is not there gives undefined, and the element is then not drawn.
    const shown = timers[index]
    return shown && `${timerIcons[shown.src] ?? ''}${timerDigits[shown.precision] ?? ''}`
  }

export const linkQuality: Draw = (_, variant) => {
  // The variant counts for CRSF alone. Its variant 0 puts the first part and a colon before the
  // value.
  if (!isCrsfReceiver()) return '{LINK_QUALITY}8'
  return variant === 0 ? '{LINK_QUALITY}2:100' : '{LINK_QUALITY}100'
}

export const craftName: Draw = () => {
  const { config, isApiVersionSupported } = useFlightControllerStore()
  // The name is in another field from API 1.45 on. An empty name falls back to the placeholder, so
  // that the element can still be seen and grabbed.
  const name = isApiVersionSupported(API_VERSION_1_45) ? config.craftName : config.name
  return name?.toUpperCase() || 'CRAFT_NAME'
}
export const displayName: Draw = () =>
  useFlightControllerStore().config.displayName?.toUpperCase() || 'DISPLAY_NAME'
export const pilotName: Draw = () =>
  useFlightControllerStore().config.pilotName?.toUpperCase() || 'PILOT_NAME'

/** P, I, D and feedforward of an axis. */
export const pidGains =
  (label: string, axis: number): Draw =>
  () => {
    // Each axis takes five places in a row: axis 1 starts at index 5. The fourth of them is
    // skipped, and each gain is padded to three characters to keep the columns in line.
    const [p, i, d, , feedforward] = useFlightControllerStore()
      .getPidDefaults()
      .slice(axis * 5)
    return [label, ...[p, i, d, feedforward].map((gain) => String(gain).padStart(3))].join(' ')
  }

/** The stick is somewhere. */
export const stickOverlay: Draw = () => {
  // Chosen anew at each call, within the 7 by 5 cells of the grid below.
  const stick = { x: pick(7), y: pick(5), sym: symbols.STICK_OVERLAY_SPRITE_HIGH + pick(3) }
  return grid(range(0, 6), range(0, 4), (x, y) => {
    // Must come first, so that the stick replaces the cross where both meet.
    if (x === stick.x && y === stick.y) return stick.sym
    if (x === 3 && y === 2) return symbols.STICK_OVERLAY_CENTER
    if (x === 3) return symbols.STICK_OVERLAY_VERTICAL
    return y === 2 ? symbols.STICK_OVERLAY_HORIZONTAL : undefined
  })
}

export function frame(width: number, height: number): Preview {
  // The last column and row, both inclusive: a width of 24 covers columns 0 to 23.
  const [right, bottom] = [width - 1, height - 1]
  return grid(range(0, right), range(0, bottom), (x, y) => {
    const isSide = x === 0 || x === right
    // Rows between top and bottom have cells at their two ends alone, which leaves the inside open
    // for other elements.
    if (y > 0 && y < bottom) return isSide ? symbols.STICK_OVERLAY_VERTICAL : undefined
    return isSide ? symbols.STICK_OVERLAY_CENTER : symbols.STICK_OVERLAY_HORIZONTAL
  })
}
export const cameraFrame: Draw = ({ parameters }) =>
  frame(parameters.cameraFrameWidth, parameters.cameraFrameHeight)

/**
 * The rows run from 1 to 7, so the picture begins one row below its position, with the bar in row
 * 4. The blanks are real cells and take part in the draw order.
 */
export const artificialHorizon = grid(range(-4, 4), range(1, 7), (_, y) =>
  y === 4 ? symbols.AH_BAR9_0 + 4 : symbols.BLANK,
)

/**
 * Its position is the centre, not a corner. It reaches 7 columns and 3 rows to either side, so on
 * a screen of 30 by 16 the centre stays within columns 7 to 22 and rows 3 to 12.
 */
export const horizonSidebars: Preview = [
  ...grid([-7, 7], range(-3, 3), () => symbols.AH_DECORATION),
  { x: -6, y: 0, sym: symbols.AH_LEFT },
  { x: 6, y: 0, sym: symbols.AH_RIGHT },
]

/** The places of the icons in every font. */
// prettier-ignore
export const osdSymbols = {
  RSSI: 1, AH_RIGHT: 2, AH_LEFT: 3, THR: 4, VOLT: 6, MAH: 7, METRE: 12, TEMP_F: 13, TEMP_C: 14,
  FEET: 15, BBLOG: 16, HOMEFLAG: 17, AH_DECORATION: 19, ROLL: 20, PITCH: 21, GPS_SAT_L: 30,
  GPS_SAT_R: 31, BLANK: 32, SPEED: 112, TOTAL_DIST: 113, ALTITUDE: 127, AMP: 154,
  LINK_QUALITY: 123, TEMPERATURE: 122, KM: 125, MILES: 126, KPH: 158, MPH: 157, MPS: 159, FTPS: 153,
  ON_M: 155, FLY_M: 156, BATTERY: 150, GPS_LAT: 137, GPS_LON: 152,
  AH_CENTER_LINE: 114, AH_CENTER: 115, AH_CENTER_LINE_RIGHT: 116, AH_BAR9_0: 128,
  STICK_OVERLAY_SPRITE_HIGH: 8, STICK_OVERLAY_SPRITE_MID: 9, STICK_OVERLAY_SPRITE_LOW: 10,
  STICK_OVERLAY_CENTER: 11, STICK_OVERLAY_VERTICAL: 22, STICK_OVERLAY_HORIZONTAL: 23,
  HEADING_N: 24, HEADING_S: 25, HEADING_E: 26, HEADING_W: 27, HEADING_DIVIDED_LINE: 28,
  HEADING_LINE: 29,
  PB_START: 138, PB_FULL: 139, PB_EMPTY: 141, PB_END: 142, PB_CLOSE: 143,
  ARROW_SOUTH: 96, ARROW_EAST: 100, ARROW_NORTH: 104, ARROW_SMALL_UP: 117, ARROW_SMALL_RIGHT: 119,
  LOGO: 160,
} as const

const codes = new Map<string, number>(Object.entries(osdSymbols))

/**
 * Puts icons into a text, of which each character is one of the font. `{RSSI}` is an icon by its
 * name, `{98}` by its place, and `{FEET/METRE}` the first in imperial units, the last in all others.
 */
export const withSymbols = (text: string, unitMode: number | null) =>
  text.replace(/{([A-Z0-9_/]+)}/g, (whole, choices: string) => {
    const names = choices.split('/')
    const name = names[Math.min(unitMode ?? 1, names.length - 1)] ?? ''
    const code = codes.get(name) ?? (/^\d+$/.test(name) ? Number(name) : undefined)
    return code === undefined ? whole : String.fromCodePoint(code)
  })

/** The order in which a radio sends its channels, as eight letters. */

/** Roll, pitch, yaw, throttle and the first four switches, in the order of the board's map. */
const letters = 'AERT1234'

/** The board tells the channel of each function; the text has the function of each channel. */
export function channelMapText(rcMap: readonly number[]): string {
  const text: string[] = []
  rcMap.forEach((channel, i) => (text[channel] = letters.charAt(i)))
  return text.join('')
}

/** None if a letter is missing, strange or there twice. */
export function readChannelMap(text: string): number[] | undefined {
  const map = [...letters].map((letter) => text.indexOf(letter))
  return text.length === letters.length && !map.includes(-1) ? map : undefined
}

export const typedChannelMap = (text: string) => text.toUpperCase().slice(0, letters.length)

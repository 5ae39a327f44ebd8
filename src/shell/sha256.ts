/** SHA-256 as hexadecimal text. The browser's own digest is missing on pages served over http. */
export function sha256(text: string): string {
  const message = new TextEncoder().encode(text)
  // Leaves room for the end mark and an eight-byte length, in whole blocks of 64 bytes: 55 bytes
  // give 127 >> 6 = 1 block, 56 give 128 >> 6 = 2.
  const padded = new Uint8Array(((message.length + 72) >> 6) << 6)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  // The length counts bits, big-endian, at the very end. The upper half of its field stays zero,
  // which holds for texts below 512 MiB.
  view.setUint32(padded.length - 4, message.length * 8)

  const state = Int32Array.from(primes.slice(0, 8), (prime) => fraction(Math.sqrt(prime)))
  const words = new Int32Array(64)
  for (let block = 0; block < padded.length; block += 64) {
    let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = state
    for (let i = 0; i < 64; i++) {
      if (i < 16) words[i] = view.getInt32(block + 4 * i)
      else {
        const [w2 = 0, w7 = 0, w15 = 0, w16 = 0] = [2, 7, 15, 16].map((back) => words[i - back])
        // The sum may leave the range of 32 bits; storing it in an Int32Array wraps it, as the
        // algorithm wants.
        words[i] = mix(w2, 17, 19, w2 >>> 10) + w7 + mix(w15, 7, 18, w15 >>> 3) + w16
      }
      const choice = (e & f) ^ (~e & g)
      const majority = (a & b) ^ (a & c) ^ (b & c)
      const first =
        h + mix(e, 6, 11, rotate(e, 25)) + choice + (constants[i] ?? 0) + (words[i] ?? 0)
      const second = mix(a, 2, 13, rotate(a, 22)) + majority
      ;[a, b, c, d, e, f, g, h] = [(first + second) | 0, a, b, c, (d + first) | 0, e, f, g]
    }
    ;[a, b, c, d, e, f, g, h].forEach((value, i) => (state[i] = (state[i] ?? 0) + value))
  }
  // The words are signed, so `>>> 0` comes before the conversion, and the padding keeps leading
  // zeros.
  return Array.from(state, (word) => (word >>> 0).toString(16).padStart(8, '0')).join('')
}

const rotate = (word: number, by: number) => (word >>> by) | (word << (32 - by))
/**
 * The third part comes ready made, because the message words need a plain shift there and the
 * rounds a rotation.
 */
const mix = (word: number, first: number, second: number, third: number) =>
  rotate(word, first) ^ rotate(word, second) ^ third

/** The first 32 bits behind the point. */
const fraction = (value: number) => ((value % 1) * 2 ** 32) | 0

/**
 * The numbers from 2 to 311 hold exactly 64 primes, one for each round.
 */
const primes = Array.from({ length: 310 }, (_, i) => i + 2).filter((number, i, all) =>
  all.slice(0, i).every((smaller) => number % smaller !== 0),
)
const constants = primes.map((prime) => fraction(Math.cbrt(prime)))

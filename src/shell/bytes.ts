/** Bytes as text, for bridges that carry nothing else. */

const digits = '0123456789abcdef'

export function bytesToHex(bytes: Uint8Array): string {
  // Written as characters and decoded in one go: a megabyte takes milliseconds.
  const text = new Uint8Array(bytes.length * 2)
  bytes.forEach((byte, i) => {
    text[2 * i] = digits.charCodeAt(byte >> 4)
    text[2 * i + 1] = digits.charCodeAt(byte & 15)
  })
  return new TextDecoder().decode(text)
}

export function hexToBytes(text?: string | null): Uint8Array<ArrayBuffer> {
  const hex = text ?? ''
  if (hex.length % 2 === 1) throw new Error(`Hex string has odd length: ${hex.length}`)
  // "0" to "9" end in their own value, "a" and "A" in 1; only the letters have bit 6.
  const digit = (at: number) => (hex.charCodeAt(at) & 15) + (hex.charCodeAt(at) >> 6) * 9
  const bytes = new Uint8Array(hex.length / 2)
  for (let i = 0; i < bytes.length; i++) bytes[i] = digit(2 * i) * 16 + digit(2 * i + 1)
  return bytes
}

export function bytesToBase64(bytes: Uint8Array): string {
  let text = ''
  for (const byte of bytes) text += String.fromCharCode(byte)
  return btoa(text)
}

export function base64ToBytes(text?: string | null): Uint8Array<ArrayBuffer> {
  const decoded = atob(text ?? '')
  const bytes = new Uint8Array(decoded.length)
  for (let i = 0; i < bytes.length; i++) bytes[i] = decoded.charCodeAt(i)
  return bytes
}

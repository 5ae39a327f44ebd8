/** Single bits of 32-bit masks. */

export const bitCheck = (mask: number, bit: number) => ((mask >>> bit) & 1) === 1
export const bitSet = (mask: number, bit: number) => mask | (1 << bit)
export const bitClear = (mask: number, bit: number) => mask & ~(1 << bit)

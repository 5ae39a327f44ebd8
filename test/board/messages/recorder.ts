/*
 * Plays the flash chip of the recorder: it reports its state, erases and hands out blocks, packed
 * if asked and worthwhile. Summary and erase share the time of the last erase, and a pending fault
 * can spoil a block.
 */
import { readU16, readU32, u16, u32 } from '../bytes'
import { struck } from '../faults'
import { pack } from '../huffman'
import { copyTo } from '../setCommands'
import type { Subject } from '../state'

// prettier-ignore
export const subject = (api: number): Subject => {
  // Minus infinity makes the chip ready before any erase.
  let erasedAt = -Infinity
  return {
    messages: {
      // MSP_BLACKBOX_CONFIG, MSP_SET_BLACKBOX_CONFIG: to flash, every second loop
      80: [1, 1, 1, 2, u16(32), 3, api >= 45 && u32(0b1010010)],
      81: copyTo(80, 0),
      // MSP_SDCARD_SUMMARY
      79: [0, 0, 0, u32(0), u32(0)],
      // MSP_DATAFLASH_SUMMARY
      70: (_, { now, options }) => [
        now < erasedAt + options.eraseMs ? 0b10 : 0b11, u32(256), u32(16_777_216), u32(options.flash.length),
      ],
      // MSP_DATAFLASH_ERASE
      72(_, { now, options }) {
        options.flash = new Uint8Array()
        // The data is gone at once, but the summary reports busy until eraseMs have passed.
        erasedAt = now
        return []
      },
      // MSP_DATAFLASH_READ
      71(request, { options, faults }) {
        const address = readU32(request, 0)
        // Reads past the end are cut short, down to an empty block.
        const plain = options.flash.subarray(address, address + readU16(request, 4))
        const packed = Buffer.concat([Uint8Array.from(u16(plain.length)), pack(plain)])
        // The two length bytes in front count too, so packing must save more than them.
        const packs = options.packsFlash && request[6] === 1 && packed.length < plain.length
        const whole = packs ? packed : plain

        const wrong = struck(faults, 'flash')?.block
        const data = wrong === 'short' ? whole.subarray(0, whole.length / 2) : whole
        const head = [
          u32(wrong === 'elsewhere' ? address + 4096 : address),
          u16(wrong === 'oversized' ? data.length + 100 : data.length),
          wrong === 'unknown' ? 9 : Number(packs),
        ]
        return Buffer.concat([Uint8Array.from(head.flat()), data])
      },
    },
  }
}

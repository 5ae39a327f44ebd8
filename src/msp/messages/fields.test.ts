/*
 * Checks the helpers for single payload fields against exact bytes and numbers. Texts and slider
 * blocks go out through an MspBuffer and come in through an MspDataView, whereas port masks and
 * LED words are converted as plain numbers. A bit without a name is dropped from a port mask but
 * survives the round trip in an LED word.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { MspBuffer } from '../protocol/buffer'
import { MspDataView } from '../protocol/dataView'
import { useFlightControllerStore } from '../board/flightController'
import {
  decodeLedStripWord,
  encodeLedStripWord,
  LED_STRIP_WORD_LAYOUT,
  LED_STRIP_WORD_LAYOUT_LEGACY,
} from './ledStripWord'
import { serialPortFunctionMaskToFunctions, serialPortFunctionsToMask } from '../board/serialPorts'
import { dtermFilterSliders, gyroFilterSliders, pidSliders } from './sliderBlocks'
import { getText, MspTextType, setText } from '../protocol/textField'

const view = (bytes: number[]) => new MspDataView(new Uint8Array(bytes).buffer)

test('texts are cut to their room, and missing characters are filled', () => {
  const buffer = new MspBuffer()
  setText(buffer, MspTextType.CRAFT_NAME, 'Wren é 🚁 and more', 8)
  // After type 2 and length 8 comes one byte per character: é is 0xe9, and the helicopter,
  // U+1F681, leaves only its low byte 0x81.
  expect([...buffer]).toEqual([2, 8, 0x57, 0x72, 0x65, 0x6e, 0x20, 0xe9, 0x20, 0x81])
  // The slice begins at the length byte, which promises 8 characters, but only 6 follow; the other
  // two come back as NUL.
  expect(getText(view(buffer.slice(1, 8)))).toBe('Wren é\0\0')
  expect(getText(view([]))).toBe('')
})

test('port functions are bits', () => {
  // Bits 0, 6, 8 and 19 are set, yet three names come back: the bit without a name is skipped.
  expect(serialPortFunctionMaskToFunctions(0x80141)).toEqual([
    'MSP',
    'RX_SERIAL',
    'OSD_CUSTOM_TEXT',
  ])
  expect(serialPortFunctionsToMask(['GPS', 'MSP', 'OTHER'])).toBe(3)
})

test.each([
  { layout: LED_STRIP_WORD_LAYOUT, word: 0x04001035, functions: ['c', 't'] },
  { layout: LED_STRIP_WORD_LAYOUT_LEGACY, word: 0x00401035, functions: ['c', 't'] },
  { layout: LED_STRIP_WORD_LAYOUT, word: 0x07c42935, functions: ['u', 'y', 'w'] },
  { layout: LED_STRIP_WORD_LAYOUT_LEGACY, word: 0xf07e2935, functions: ['u', 'o', 'w'] },
])('an LED word of $functions comes back as it was', ({ layout, word, functions }) => {
  const led = decodeLedStripWord(word, layout)
  expect(led).toMatchObject({ x: 3, y: 5, functions, directions: ['n'] })
  // 0xf07e2935 has bit 31 set, so an encoder that returned a signed 32-bit number would show a
  // minus sign here.
  expect(encodeLedStripWord(led, layout).toString(16)).toBe(word.toString(16))
})

test('what has no letter in an LED word is left out, but goes back', () => {
  const led = decodeLedStripWord(0x380a00, LED_STRIP_WORD_LAYOUT)
  expect(led.functions).toEqual([])
  expect(encodeLedStripWord(led, LED_STRIP_WORD_LAYOUT)).toBe(0x380a00)
})

test('slider blocks come back byte for byte, apart from the reserved ones', () => {
  const board = useFlightControllerStore(setActivePinia(createPinia()))
  const bytes = Array.from({ length: 53 }, (_, i) => i + 1)
  // Nine bytes are kept and eight reserved, then twice ten kept and eight reserved, which makes
  // 53. The bytes count from 1, so a reserved byte written as 0 differs from what was read.
  const isReserved = (place: number) => place >= 9 && (place - 9) % 18 < 8

  const blocks = [pidSliders, dtermFilterSliders, gyroFilterSliders]
  const payload = view(bytes)
  // The blocks share one view and each reads on where the one before stopped, so their order is
  // part of the format.
  for (const block of blocks) block.read(payload, board)
  expect(board.tuningSliders).toMatchObject({ slider_pitch_pi_gain: 9, slider_gyro_filter: 36 })
  expect(board.filterConfig.dterm_lowpass_hz).toBe(0x1514)

  const buffer = new MspBuffer()
  for (const block of blocks) block.write(buffer, board)
  expect([...buffer]).toEqual(bytes.map((byte, i) => (isReserved(i) ? 0 : byte)))
})

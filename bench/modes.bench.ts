/*
 * Measures how busy the modes tab keeps the page once its header is there and three more seconds
 * have passed.
 */
import { busyRadio } from '../test/board/radio'
import { inTab, watch } from './browser'
import type { Bench } from './measure'

const watched = inTab(
  'auxiliary',
  async (page) => {
    await page.locator('.tab-auxiliary header').waitFor()
    await page.waitForTimeout(3000)
    return (await watch(page)).busy
  },
  {
    options: { radio: busyRadio },
    // All 20 slots are in use: ranges of modes 0 to 19 on the twelve switches.
    prepare(board) {
      // Each range takes four bytes; slot 13 becomes 13, 1, 16, 44, as 13 % 12 is 1.
      board.settings
        .read(34)
        .set(Array.from({ length: 20 }, (_, slot) => [slot, slot % 12, 16, 44]).flat())
      board.settings.read(238).fill(0, 1)
    },
  },
)

export default {
  title: 'the modes tab, 20 ranges whose switches flip',
  unit: '% busy',
  bar: 15,
  run: watched,
} satisfies Bench

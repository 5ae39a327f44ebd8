import { busyRadio } from '../test/board/radio'
import { startBoard } from '../test/board/startBoard'
import { busyShare, inBrowser } from './browser'
import type { Bench } from './measure'

const seconds = Number(process.env.MODES_SECONDS ?? 30)

/** How much of its time the page works, in percent, in a tab of a board whose switches all flip. */
const busy = (tab: string) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard({ radio: busyRadio })
    // All 20 slots are in use: ranges of modes 0 to 19 on the twelve switches.
    board.settings
      .read(34)
      .set(Array.from({ length: 20 }, (_, slot) => [slot, slot % 12, 16, 44]).flat())
    board.settings.read(238).fill(0, 1)
    try {
      await page.addInitScript((last) => {
        localStorage.setItem('rememberLastTab', 'true')
        localStorage.setItem('lastTab', JSON.stringify(`tab_${last}`))
      }, tab)
      await page.goto(`${address}?connect=${board.url}`)
      await page.locator(`.tab-${tab} header`).waitFor()
      await page.waitForTimeout(3000)
      return await busyShare(page, seconds)
    } finally {
      await board.close()
    }
  })

export default {
  title: 'the modes tab, 20 ranges whose switches flip',
  unit: '% busy',
  bar: 15,
  run: busy('auxiliary'),
  baseline: { title: 'the ports tab', run: busy('ports') },
} satisfies Bench

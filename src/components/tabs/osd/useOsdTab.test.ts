// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import type { Options } from '../../../../test/board/core'
import { expectErrors } from '../../../../test/console'
import { useOsdTab } from './useOsdTab'

// Time stands still until a test advances it, which is why saves are started without being awaited
// and the clock is then moved on.
vi.useFakeTimers()
vi.stubGlobal('fetch', () => Promise.reject(new Error('There are no fonts here')))

/**
 * The tab is run in an effect scope of its own, since there is no component to own its watchers.
 * The scope ends with the test, and loading is finished before the test goes on.
 */
async function openTab(options: Partial<Options> = {}) {
  const board = await connectMsp(options)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(useOsdTab)
  if (!tab) throw new Error('The tab does not start')
  await tab.reload()
  return {
    board,
    tab,
    osd: tab.osd,
    /** What the board has stored: its OSD profile, counted from 1, and half of its capacity alarm. */
    async save() {
      void tab.save()
      await vi.advanceTimersByTimeAsync(1000)
      const { [84]: stored = [] } = board.settings.stored
      return [stored.at(-8), stored[4]]
    },
    /** The radio does. */
    switchTo(profile: number, capacity: number) {
      // The tab is not told of this. It finds out when a save has it ask the board again.
      const reply = board.settings.read(84)
      reply[reply.length - 8] = profile
      reply[4] = capacity
    },
  }
}

it('leaves the OSD profile as the radio has switched it, until the pilot chooses one', async () => {
  const { tab, osd, save, switchTo } = await openTab()
  // 1800 does not fit into one byte. Its lower one is 8, as 1800 is 7 * 256 + 8.
  const capacity = 1800 & 255
  // The second switch is followed only if the first save has noted its profile as the one on the
  // board.
  for (const profile of [3, 2]) {
    switchTo(profile, capacity)
    expect(await save()).toEqual([profile, capacity])
    expect([osd.osdProfiles.selected, tab.frame.dirty]).toEqual([profile - 1, false])
  }
  // Now the choice differs from the profile noted at the last save, so it wins over the radio:
  // index 0 here is 1 on the board.
  osd.osdProfiles.selected = 0
  switchTo(3, capacity)
  expect(await save()).toEqual([1, capacity])
})

it('leaves the capacity alarm to the battery profile', async () => {
  const { board, save, switchTo } = await openTab()
  // With battery profiles the board's own alarm is taken over before the OSD is sent, so 255
  // survives and is not replaced by the loaded value.
  board.store.config.numberOfBatteryProfiles = 3
  switchTo(1, 255)
  expect(await save()).toEqual([1, 255])
})

it('gives the board its OSD profile back when the pilot does, after half a save', async () => {
  expectErrors(/^Save failed: .* refused/)
  const { board, osd, save } = await openTab()
  osd.osdProfiles.selected = 2
  board.faults.unsupported = { codes: [85], after: 50 }
  await save()
  delete board.faults.unsupported
  // This is the profile that was loaded at first. The failed save has left the profile on the
  // board unknown, so the 0 counts as the pilot's choice. If the old 0 were still noted, the
  // profile that the board reports would be taken over instead.
  osd.osdProfiles.selected = 0
  osd.unitMode = 0
  expect(await save()).toEqual([1, 1800 & 255])
})

it('still wants the restart for a new port that the pilot has put off', async () => {
  const { tab, osd } = await openTab({ api: '1.49' })
  tab.ports.display.selectedIdentifier = 30
  // The save goes through without the restart, so nothing is left to save, yet the port still
  // waits for it. The next edit, even of the units alone, must bring the restart back to the
  // button.
  void tab.save({ restart: false })
  await vi.advanceTimersByTimeAsync(1000)
  expect(tab.frame).toMatchObject({ dirty: false, saving: false })
  osd.unitMode = 0
  expect(tab.frame.saveLabel).toBe('saveAndReboot')
})

it('still wants a restart, also on the next visit, for a port that the board has not stored at once', async () => {
  const { board, tab, save } = await openTab({ api: '1.49' })
  board.store.config.deviceIdentifier = 'one'
  tab.ports.display.selectedIdentifier = 30
  board.faults.unsupported = { codes: [250] }
  expectErrors(/^Save failed: .* refused/)
  await save()
  delete board.faults.unsupported
  expect(tab.frame.saveLabel).toBe('saveAndReboot')
  // A second tab built from nothing: that a restart is due must outlive the first one and its
  // reload.
  const next = useOsdTab()
  await next.reload()
  expect(next.frame).toMatchObject({ dirty: true, saveLabel: 'saveAndReboot' })
})

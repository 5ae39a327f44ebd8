// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { useOsdTab } from './useOsdTab'

vi.useFakeTimers()
vi.stubGlobal('fetch', () => Promise.reject(new Error('There are no fonts here')))
for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()

// In the board's reply: the capacity alarm, and the OSD profile counted from 1.
const capacityAt = 4
const profileAt = -8

it.each([
  { batteryProfiles: 3, chosen: undefined, profile: 3, capacity: 255 },
  { batteryProfiles: 0, chosen: 1, profile: 2, capacity: 1800 & 255 },
])(
  'a save leaves what the radio has switched, unless the pilot has set it: $profile',
  async ({ batteryProfiles, chosen, profile, capacity }) => {
    const board = await connectMsp()
    board.store.config.numberOfBatteryProfiles = batteryProfiles
    const scope = effectScope()
    onTestFinished(() => scope.stop())
    const tab = scope.run(useOsdTab)
    await tab?.reload()
    if (chosen !== undefined && tab) tab.osd.osdProfiles.selected = chosen

    const reply = board.settings.read(84)
    reply[capacityAt] = 255
    reply[reply.length + profileAt] = 3
    void tab?.saveOsd(false)
    await vi.advanceTimersByTimeAsync(1000)
    const { [84]: stored = [] } = board.settings.stored
    expect([stored.at(profileAt), stored[capacityAt]]).toEqual([profile, capacity])
    expect([tab?.osd.osdProfiles.selected, tab?.frame.dirty]).toEqual([profile - 1, false])
  },
)

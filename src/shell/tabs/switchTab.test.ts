// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { useConnectionStore } from '../connection'
import { fromAbove } from '../fromAbove'
import { i18n } from '../i18n'
import { useLogStore } from '../log/store'
import { getConfig, setConfig } from '../settings'
import { addInterval, removeInterval } from '../timers'
import { tabComponents } from './components'
import { useNavigationStore } from './navigation'
import { allConnectedTabs, disconnectedTabs, tabDefinitions } from './registry'
import { restoreLastTab, switchTab } from './switchTab'
import { chosenTab, registerTabAdapter, tabAdapters, tabViewState, unmountTabView } from './view'

// Five empty components that load at once stand in for the real files; other tabs have no loader
// here. Vitest moves this call above the imports, so `load` has to be defined inside it.
vi.mock('./components', () => {
  const load = () => Promise.resolve({ default: {} })
  return {
    tabComponents: { landing: load, help: load, setup: load, ports: load, firmware_flasher: load },
  }
})

const logged = () => useLogStore().entries.map(({ message }) => message)

// Each test starts with the landing tab standing and no switch under way. The view's state
// outlives a test, so it is unmounted by hand after the stores are replaced. Loading is
// asynchronous even here, hence the wait, and registering an adapter is what a mounted tab does to
// end the switch.
beforeEach(async () => {
  setActivePinia(createPinia())
  unmountTabView()
  localStorage.clear()
  switchTab('landing')
  await vi.waitFor(() => expect(tabViewState.activeTabName).toBe('landing'))
  registerTabAdapter({})
})

it('refuses what the link does not allow, and says why', () => {
  const connection = useConnectionStore()
  // Choosing the tab that already stands is refused too, but there is nothing to explain.
  expect(switchTab('landing')).toBe(false)
  expect(logged()).toEqual([])

  expect(switchTab('setup', { mode: 'connected' })).toBe(false)
  connection.flashingInProgress = true
  expect(switchTab('help')).toBe(false)
  connection.flashingInProgress = false
  // Without a mode the link is no reason to refuse, but `ports` isn't among the allowed tabs, so
  // the message about an upgrade appears with the label in it.
  expect(switchTab('ports', { label: '<Ports>' })).toBe(false)
  expect(logged()).toEqual([
    i18n.getMessage('tabSwitchConnectionRequired'),
    i18n.getMessage('tabSwitchWaitForOperation'),
    i18n.getMessage('tabSwitchUpgradeRequired', '<Ports>'),
  ])
})

it('ends requests and polling, and runs the old cleanup, which no further click disturbs', async () => {
  const order: string[] = []
  fromAbove.cancelRequests = () => order.push('requests')
  addInterval('poll', () => {}, 1000)
  tabAdapters.landing = {
    cleanup: (done) => {
      order.push('cleanup')
      // Once the old tab is being cleaned up, the switch can't be redirected any more.
      expect(switchTab('firmware_flasher')).toBe(false)
      done()
      // A cleanup may report its end twice; the second call must not start anything again.
      done()
    },
  }
  expect(switchTab('help')).toBe(true)
  await vi.waitFor(() => expect(tabViewState.activeTabName).toBe('help'))
  expect(order).toEqual(['requests', 'cleanup'])
  // False means that the interval was already gone, ended by the switch.
  expect(removeInterval('poll')).toBe(false)
  // Being shown isn't enough: the switch lasts until the new tab has registered its adapter.
  expect(useNavigationStore().tabSwitchInProgress).toBe(true)
  registerTabAdapter({})
  expect(useNavigationStore().tabSwitchInProgress).toBe(false)
})

/** Holds a tab's file back until it is called. */
function delay(key: string) {
  let arrive: (() => void) | undefined
  // Holds for the next load only; later ones get the usual component at once.
  vi.spyOn(tabComponents, key).mockReturnValueOnce(
    new Promise((done) => (arrive = () => done({ default: {} }))),
  )
  return async () => {
    arrive?.()
    // A timeout runs after the promise callbacks already waiting, so the switch has dealt with the
    // file before the test goes on.
    await new Promise((done) => setTimeout(done))
  }
}

describe('while a tab still loads', () => {
  it('shows what is coming, and gives way to another choice', async () => {
    const helpArrives = delay('help')
    switchTab('help')
    // The choice moves at once, while the old tab stays on the page until the file is there.
    expect([chosenTab(), tabViewState.activeTabName]).toEqual(['help', 'landing'])
    expect(useNavigationStore().tabSwitchInProgress).toBe(true)
    // Unlike during a cleanup, another choice is accepted here, since the old tab is still
    // untouched.
    expect(switchTab('firmware_flasher')).toBe(true)
    await vi.waitFor(() => expect(tabViewState.activeTabName).toBe('firmware_flasher'))
    registerTabAdapter({})
    // The file of the abandoned choice comes last and must not push out the tab that stands by
    // now.
    await helpArrives()
    expect([chosenTab(), tabViewState.activeTabName]).toEqual([
      'firmware_flasher',
      'firmware_flasher',
    ])
  })

  it('stays with the shown tab when that is chosen again', async () => {
    const helpArrives = delay('help')
    switchTab('help')
    switchTab('landing')
    expect(useNavigationStore()).toMatchObject({ tabSwitchInProgress: false, comingTab: '' })
    await helpArrives()
    expect(tabViewState.activeTabName).toBe('landing')
  })

  it('gives a tab up without a word when its board has gone meanwhile', async () => {
    const setupArrives = delay('setup')
    useConnectionStore().link = { is: 'CONNECTED' }
    useNavigationStore().allowedTabs = ['setup']
    switchTab('setup', { mode: 'connected' })
    // The switch was allowed when it was asked for, so its conditions have to be checked again
    // after loading.
    useConnectionStore().link = { is: 'IDLE' }
    await setupArrives()
    expect([tabViewState.activeTabName, logged()]).toEqual(['landing', []])
    expect(useNavigationStore().tabSwitchInProgress).toBe(false)
  })

  it('does not cut off what has begun meanwhile', async () => {
    const helpArrives = delay('help')
    switchTab('help')
    useConnectionStore().connectLock = true
    await helpArrives()
    // The lock is released only after the file has arrived, and the refused switch doesn't come
    // back by itself.
    useConnectionStore().connectLock = false
    expect(tabViewState.activeTabName).toBe('landing')
    expect(logged()).toEqual([i18n.getMessage('tabSwitchWaitForOperation')])
    expect(useNavigationStore().tabSwitchInProgress).toBe(false)
  })
})

it('survives a cleanup that throws and a tab that does not load', async () => {
  expectErrors(/offline/, /Error: no$/)
  const load = vi.spyOn(tabComponents, 'help').mockRejectedValueOnce(new Error('offline'))
  switchTab('help')
  // A failed load must end the switch as well, or the application would count as busy from then
  // on.
  await vi.waitFor(() => expect(useNavigationStore().tabSwitchInProgress).toBe(false))
  expect(tabViewState.activeTabName).toBe('landing')
  expect(useLogStore().entries).toMatchObject([{ failure: true }])
  load.mockRestore()

  tabAdapters.landing = {
    cleanup: () => {
      throw new Error('no')
    },
  }
  // The old tab's cleanup throws before it calls `done`, and the new tab must appear all the same.
  switchTab('help')
  await vi.waitFor(() => expect(tabViewState.activeTabName).toBe('help'))
})

it('lets the connection layer overtake a tab that is still loading', async () => {
  let arrive: ((tab: { default: object }) => void) | undefined
  vi.spyOn(tabComponents, 'help').mockReturnValueOnce(new Promise((done) => (arrive = done)))
  switchTab('help')
  // Unmounting drops the pending switch and forgets the shown tab. That is why `landing` is
  // accepted next, although it was standing a moment ago.
  unmountTabView()
  expect(switchTab('landing')).toBe(true)
  await vi.waitFor(() => expect(tabViewState.activeTabName).toBe('landing'))
  registerTabAdapter({})
  arrive?.({ default: {} })
  await new Promise((done) => setTimeout(done))
  expect(tabViewState.activeTabName).toBe('landing')
})

// The log viewer is a shared tab, yet a command line link allows nothing but `cli`, so that link
// has to end first, too.
it.each([
  ['an open link', 'firmware_flasher', 'CONNECTED', allConnectedTabs],
  ['one being opened', 'firmware_flasher', 'CONNECTING', disconnectedTabs],
  ['that of a mere command line', 'blackbox_viewer', 'CLI', ['cli']],
] as const)('ends %s before it shows the %s', (_, key, is, allowedTabs) => {
  fromAbove.leaveLink = vi.fn()
  useNavigationStore().allowedTabs = [...allowedTabs]
  useConnectionStore().link = { is, path: 'serial_1' }
  const mode = tabDefinitions.find((tab) => tab.key === key)?.mode
  // False because nothing is switched yet: the choice is kept as the pending tab until the link is
  // closed.
  expect(switchTab(key, { mode })).toBe(false)
  expect(useNavigationStore().pendingTab).toBe(key)
  expect(fromAbove.leaveLink).toHaveBeenCalledTimes(1)
})

// Stored names carry the prefix `tab_`. A name that no longer fits a tab, or a pilot who didn't
// ask to be taken back, leads to `setup`.
it.each([
  { stored: { rememberLastTab: true, lastTab: 'tab_ports' }, opens: 'ports' },
  { stored: { rememberLastTab: true, lastTab: 'tab_gone' }, opens: 'setup' },
  { stored: { lastTab: 'tab_ports' }, opens: 'setup' },
])('opens $opens with a board after $stored', async ({ stored, opens }) => {
  setConfig(stored)
  useNavigationStore().allowedTabs = [...allConnectedTabs]
  useConnectionStore().link = { is: 'CONNECTED' }
  restoreLastTab()
  await vi.waitFor(() => expect(tabViewState.activeTabName).toBe(opens))
  // The opened tab is stored in its turn, even where remembering is not switched on.
  expect(getConfig('lastTab')).toEqual({ lastTab: `tab_${opens}` })
})

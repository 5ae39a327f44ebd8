// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { FeatureSet } from '@/msp/board/featureSet'
import { MspCode } from '@/msp/protocol/codes'
import { useDialogStore } from '@/shell/dialogs/store'
import { getConfig, setConfig } from '@/shell/settings'
import { uidOfPhrase, uidText } from './bindingPhrase'
import { useReceiverSettings } from './useReceiverSettings'

// Loading and saving take time, so the tests move the clock themselves.
vi.useFakeTimers()

async function openTab() {
  const board = await connectMsp({ api: '1.47' })
  // Gives the composable a scope to live in, so that its effects end with the test.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(useReceiverSettings)
  if (!tab) throw new Error('The tab does not start')
  // Not awaited, as it may finish only while the clock is moved on the next line.
  void tab.reload()
  await vi.advanceTimersByTimeAsync(5000)
  return {
    tab,
    board,
    async save() {
      void tab.save({ restart: false })
      await vi.advanceTimersByTimeAsync(5000)
    },
  }
}

it('still wants a restart for another receiver after a save of which the board has taken nothing', async () => {
  expectErrors(/^Save failed/)
  const { tab, board, save } = await openTab()
  expect(tab.frame).toMatchObject({ dirty: false, saveLabel: 'save' })

  tab.settings.value.rx.serialrx_provider = 3
  expect(tab.frame.saveLabel).toBe('saveAndReboot')
  // The board refuses the first message that sendReceiverSettings lists.
  board.faults.unsupported = { codes: [MspCode.MSP_SET_RX_MAP] }
  await save()
  // By now writeSettings has put the new receiver into the store, so comparing the copy with the
  // store alone would no longer show that a restart is due.
  expect(tab.frame).toMatchObject({ dirty: true, saving: false, saveLabel: 'saveAndReboot' })
})

it('leaves a receiver bound whose phrase another window has learnt meanwhile', async () => {
  const { tab, board, save } = await openTab()
  const { settings } = tab
  // This feature, protocol 19 and the API version together make isExpressLrs true; otherwise the
  // phrase would not be looked at.
  settings.value.features = new FeatureSet(board.store.config)
  settings.value.features.enable('RX_SPI')
  settings.value.rx.rxSpiProtocol = 19
  const uid = uidOfPhrase('theirs')
  // UID and phrase arrive after the tab has loaded, as from another window. The known phrases lack
  // this one, so the empty field matches and the UID must survive the save.
  board.store.rxConfig.elrsUid = uid
  const stored = () => getConfig('binding_phrase_map').binding_phrase_map
  const theirs = { [uidText(uid)]: 'theirs' }
  setConfig({ binding_phrase_map: theirs })
  // The bytes the board has stored, joined by commas, so that a UID can be found as a run within
  // them.
  const sent = () => [...(board.settings.stored[MspCode.MSP_RX_CONFIG] ?? [])].join()

  await save()
  expect(useDialogStore().activeDialog).toBeNull()
  expect(sent()).toContain(uid.join())

  // What the pilot enters here joins theirs, and is known at once: clearing it unbinds.
  settings.value.phrase = 'ours'
  await save()
  expect(sent()).toContain(uidOfPhrase('ours').join())
  // rememberPhrase merges with what is stored at that moment, which is why theirs is still there.
  expect(stored()).toEqual({ ...theirs, [uidText(uidOfPhrase('ours'))]: 'ours' })
  // Now differs from the remembered phrase, so the UID is set to zeros; this time a dialog must
  // appear.
  settings.value.phrase = ''
  await save()
  expect(useDialogStore().activeDialog).not.toBeNull()
})

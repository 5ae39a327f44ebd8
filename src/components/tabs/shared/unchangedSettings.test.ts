// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { BeeperSet, dshotBeaconNames } from '@/msp/board/beeperSet'
import { FeatureSet } from '@/msp/board/featureSet'
import * as configuration from '../configuration/configurationData'
import * as failsafe from '../failsafe/failsafeData'

vi.spyOn(console, 'log').mockReturnValue()

it.each([44, 45, 46, 47, 48, 49])(
  'a board of API 1.%i stays as it is when a tab saves what it has read',
  async (minor) => {
    const board = await connectMsp({ api: `1.${minor}` })
    const { store } = board
    store.features.features = new FeatureSet(store.config)
    store.beepers.beepers = new BeeperSet()
    store.beepers.dshotBeaconConditions = new BeeperSet(dshotBeaconNames)
    const settings = () => Object.entries(board.settings.live).map((each) => each.join(': '))
    const asNew = settings()

    await configuration.loadConfigurationData()
    await configuration.sendConfigurationData(configuration.readSettings(store))
    await failsafe.loadFailsafeData()
    await failsafe.sendFailsafeData(failsafe.readSettings(store))

    expect(settings()).toEqual(asNew)
    // Neither may it be asked for what it does not know.
    board.check()
  },
)

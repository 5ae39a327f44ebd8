// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { BeeperSet, dshotBeaconNames } from '@/msp/board/beeperSet'
import { FeatureSet } from '@/msp/board/featureSet'
import { MspCode } from '@/msp/protocol/codes'
import * as configuration from '../configuration/configurationData'
import * as failsafe from '../failsafe/failsafeData'
import * as motors from '../motors/motorsData'
import * as recorder from '../onboard_logging/recorderData'
import * as power from '../power/powerData'
import * as receiver from '../receiver/receiverData'
import * as sensors from '../sensors/sensorsData'

// Loads the settings of seven tabs from a simulated board and sends them straight back, unedited,
// for each API version listed. The tabs take turns on one board, so a byte that any of them loses
// or alters shows in the comparison at the end. Unusual values are planted first, since defaults
// could hide a loss.
it.each([44, 45, 46, 47, 48, 49, 50])(
  'a board of API 1.%i stays as it is when a tab saves what it has read',
  async (minor) => {
    const board = await connectMsp({ api: `1.${minor}` })
    const { store } = board
    store.features.features = new FeatureSet(store.config)
    store.beepers.beepers = new BeeperSet()
    store.beepers.dshotBeaconConditions = new BeeperSet(dshotBeaconNames)
    // Values and bits that only newer firmware knows.
    const { live } = board.settings
    if (minor >= 47) live[MspCode.MSP_ARMING_CONFIG]?.set([2], 3)
    // Sets all bits from byte 7 to the end; the bytes before it stay.
    if (minor >= 45) live[MspCode.MSP_BLACKBOX_CONFIG]?.fill(0xff, 7)
    // Ten channels, with the last two out of order, so that cutting the list at eight or sorting
    // it would show.
    live[MspCode.MSP_RX_MAP] = Uint8Array.of(1, 2, 3, 0, 4, 5, 6, 7, 9, 8)
    // The recorder's rate goes into two places.
    live[MspCode.MSP_BLACKBOX_CONFIG]?.set([3], 4)
    // Each entry becomes text such as `code: 1,2,3,0,4,5,6,7,9,8`, so the state in `asNew` cannot
    // change along with the live arrays.
    const settings = () => Object.entries(board.settings.live).map((each) => each.join(': '))
    const asNew = settings()

    await configuration.loadConfigurationData()
    await configuration.sendConfigurationData(configuration.readSettings(store))
    await failsafe.loadFailsafeData()
    await failsafe.sendFailsafeData(failsafe.readSettings(store))
    await recorder.loadOnboardLoggingData()
    await recorder.sendLoggingConfig(recorder.readSettings(store))
    await receiver.loadReceiverData()
    await receiver.sendReceiverSettings(receiver.readSettings(store))
    await motors.loadMotorsData()
    await motors.sendMotorsData(motors.readSettings(store))
    await power.loadPowerData()
    // This tab's send takes no settings, so they go back into the store first. The same holds for
    // the sensors below.
    power.writeSettings(store, power.readSettings(store))
    await power.sendPowerData()
    await sensors.loadSensorsData()
    sensors.writeSettings(store, sensors.readSettings(store))
    await sensors.sendSensorsData()

    expect(settings()).toEqual(asNew)
    // Neither may it be asked for what it does not know.
    board.check()
  },
)

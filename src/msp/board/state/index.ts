import { configuration } from './configuration'
import { identity } from './identity'
import { liveData } from './liveData'
import { tuning } from './tuning'

/** The board as the application knows it before the first reply, in groups as the messages carry them. */
export const createBoardState = () => ({
  ...identity(),
  ...liveData(),
  ...configuration(),
  ...tuning(),
})

export type BoardState = ReturnType<typeof createBoardState>
export type BoardConfig = BoardState['config']

/** The lists that go back to the board slot by slot. */
export type SlotList =
  'servoConfig' | 'rxFailConfig' | 'modeRanges' | 'adjustmentRanges' | 'ledColors' | 'ledModeColors'

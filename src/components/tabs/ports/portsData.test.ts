// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { loadPorts } from './portsData'

it('gives no table to a pilot whose features a save would switch off', async () => {
  await connectMsp({ faults: { unsupported: { codes: [MspCode.MSP_FEATURE_CONFIG] } } })
  // `sendPorts` writes the whole feature set, so a refused read must reject here rather than pass
  // for a successful load.
  await expect(loadPorts()).rejects.toThrow('refused MSP_FEATURE_CONFIG')
})

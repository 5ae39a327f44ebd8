// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { useDronecanDevice } from './dronecanDevice'

i18n.addResources({ dronecanSaveFailed: 'DroneCAN failed' })

/**
 * Empties the log after loading, so that `sent` gives writes alone. Each call of `sent` also takes
 * out what it returns, so the next one starts from nothing.
 */
async function loadDevice() {
  const board = await connectMsp({ api: '1.49' })
  const device = useDronecanDevice()
  await device.load()
  board.requests.length = 0
  const sent = () => board.requests.splice(0).map(({ payload }) => String.fromCharCode(...payload))
  return { board, device, sent }
}

it('writes only what differs from the board', async () => {
  const { board, device, sent } = await loadDevice()
  expect(device).toMatchObject({
    supported: true,
    enabled: true,
    selectedDevice: 1,
    deviceOptions: [
      { value: 1, label: 'CAN1' },
      { value: 2, label: 'CAN2' },
    ],
  })
  // The bus is on and device 1 is what was loaded, so neither command is due.
  await device.write({ enable: true })
  expect(sent()).toEqual([])

  board.settings.reset()
  // Switches the bus off on the board itself, behind the back of `device`, which learns of it only
  // by loading again.
  board.receive(Buffer.from('\x02set dronecan_enabled = OFF\n\x03'))
  await device.load()
  sent()
  expect(device.enabled).toBe(false)
  device.selectedDevice = 2
  await device.write({ enable: true })
  // The bus is switched on first. Were that refused, the device would not be sent at all.
  expect(sent()).toEqual(['dronecan_enabled = ON', 'dronecan_device = 2'])
  expect(device).toMatchObject({ enabled: true, selectedDevice: 2, changed: false })
})

it('goes back to what the board has when that refuses', async () => {
  const { device } = await loadDevice()
  // The refusal is a `CliRefusal` from the device's own write, the one case in which the choice is
  // dropped: 7 goes back to the loaded 1.
  device.selectedDevice = 7
  await expect(device.write()).rejects.toMatchObject({
    message: 'The flight controller refused dronecan_device = 7',
    saveFailureMessage: 'DroneCAN failed',
  })
  expect(device).toMatchObject({ selectedDevice: 1, changed: false })
})

it('keeps what was chosen when the board refuses something else, or never heard of it', async () => {
  const { board, device } = await loadDevice()
  device.selectedDevice = 2
  // Set by hand, so that the next write has to send the command for the bus. That fails before the
  // device's turn, and the choice of 2 stays.
  device.enabled = false
  board.faults.unsupported = { codes: [MspCode.MSP2_CLI_SETTING] }
  await expect(device.write({ enable: true })).rejects.toThrow('refused dronecan_enabled')
  board.faults.unsupported = undefined
  board.faults.badChecksum = { codes: [MspCode.MSP2_CLI_SETTING] }
  // Without `enable` the write goes straight to the device. A damaged answer is no refusal, so 2
  // stays chosen here too.
  await expect(device.write()).rejects.toThrow('CRC')
  expect(device).toMatchObject({ selectedDevice: 2, changed: true })
})

it('takes back a device that the board has taken without an answer', async () => {
  const { board, device, sent } = await loadDevice()
  board.faults.badChecksum = { codes: [MspCode.MSP2_CLI_SETTING] }
  device.selectedDevice = 2
  await expect(device.write()).rejects.toThrow('CRC')
  board.faults.badChecksum = undefined
  sent()
  // 1 is still the loaded value, as the write of 2 never succeeded. Comparing alone would send
  // nothing and leave the board at 2; the doubt kept since the lost answer makes it write.
  device.selectedDevice = 1
  await device.write()
  expect(sent()).toEqual(['dronecan_device = 1'])
})

it('reads through one damaged answer', async () => {
  const { board, device } = await loadDevice()
  board.faults.badChecksum = { codes: [MspCode.MSP2_CLI_SETTING], times: 1 }
  await device.load()
  expect(device).toMatchObject({ supported: true, selectedDevice: 1 })
})

it('offers the device that the board has when that does not tell how many there are', async () => {
  const { board, device } = await loadDevice()
  board.faults.unsupported = { codes: [MspCode.MSP2_CLI_SETTING_INFO] }
  await device.load()
  // Without a maximum, the number of the current device serves as the count: 1 gives CAN1 alone,
  // while 2 would give CAN1 and CAN2.
  expect(device.deviceOptions).toEqual([{ value: 1, label: 'CAN1' }])
})

it('leaves a board without it alone', async () => {
  const { device, sent } = await loadDevice()
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  await device.load()
  // Loading found no setting and left `supported` false, so the write returns before sending, even
  // with `enable`.
  await device.write({ enable: true })
  useConnectionStore().link = { is: 'IDLE' }
  expect([device.supported, device.deviceOptions, sent()]).toEqual([false, [], []])
})

// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import { getSensorTypes } from './sensorNames'

// Below API 1.48 the names come from fixed lists. Each pass adds three entries: the places of
// VIRTUAL, the missing pitot, and the places of a chip that came with 1.47.
it('has older boards named by the application', async () => {
  const places: unknown[] = []
  for (const api of ['1.46', '1.47'] as const) {
    await connectMsp({ api })
    const { acc, gyro, pitot } = await getSensorTypes()
    places.push(
      [acc, gyro].map((type) => type?.elements.indexOf('VIRTUAL')),
      pitot,
    )
    places.push([acc, gyro].map((type) => type?.elements.indexOf('ICM45605')))
  }
  // For the accelerometer in 1.47, four names go and five come, so VIRTUAL moves from 21 to 22.
  // The gyroscope loses two and gains five: 20 becomes 23.
  expect(places).toEqual([[21, 20], undefined, [-1, -1], [22, 23], undefined, [18, 19]])
})

it.each([
  { api: '1.48', pitot: undefined },
  { api: '1.49', pitot: { name: 'Pitot', elements: ['DEFAULT', 'NONE', 'MS4525', 'DRONECAN'] } },
] as const)('asks a board of API $api, and only once', async ({ api, pitot }) => {
  const board = await connectMsp({ api })
  const types = await getSensorTypes()
  expect(types.sonar?.elements).toEqual(['NONE', 'HCSR04', 'TFMINI', 'TF02', 'MTF01'])
  expect(types.pitot).toEqual(pitot)
  expect(await getSensorTypes()).toEqual(types)
  // The second call finds the names in the store and sends nothing.
  expect(board.commands).toEqual(['sensor_hardware'])
})

it('asks again when the board did not tell', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const board = await connectMsp({ api: '1.49' })
  board.cable.connected = false
  // A failed read leaves empty lists, and those are what makes the next call ask again.
  expect((await getSensorTypes()).gyro?.elements).toEqual([])
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('sensor hardware names: Serial'))
  board.cable.connected = true
  expect((await getSensorTypes()).gyro?.elements).toContain('ICM42688P')
})

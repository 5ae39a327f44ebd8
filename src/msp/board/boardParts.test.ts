/*
 * Checks how sensor bits and reported build options are read. The table puts the two build option
 * questions side by side, since they answer differently when the board's report says nothing about
 * an option.
 */
import { expect, test } from 'vitest'
import { hasBuildOption, hasSensor, isBuildOptionReported } from './boardParts'

test('sensors are bits', () => {
  // 0b101001 has bits 0, 3 and 5 set, the places of acc, gps and gyro. 'toString' stands for a
  // name that is no sensor.
  const detected = ['acc', 'baro', 'mag', 'gps', 'gyro', 'toString'].filter((name) =>
    hasSensor(0b101001, name),
  )
  expect(detected).toEqual(['acc', 'gps', 'gyro'])
})

test.each([
  { apiVersion: '1.46.0', buildOptions: ['USE_GPS'], option: 'USE_GPS', has: true, reported: true },
  {
    apiVersion: '1.46.0',
    buildOptions: ['USE_GPS'],
    option: 'USE_VTX',
    has: false,
    reported: false,
  },
  { apiVersion: '1.46.0', buildOptions: ['USE_GPS'], option: 'OTHER', has: true, reported: false },
  { apiVersion: '1.46.0', buildOptions: [], option: 'USE_GPS', has: true, reported: false },
  {
    apiVersion: '1.44.0',
    buildOptions: ['USE_GPS'],
    option: 'USE_VTX',
    has: true,
    reported: false,
  },
  { apiVersion: '', buildOptions: ['USE_GPS'], option: 'USE_VTX', has: true, reported: false },
])('$option on $apiVersion with $buildOptions', ({ option, has, reported, ...config }) => {
  // Both can be true only for a listed option; `has` alone is true where nothing certain is known.
  expect(hasBuildOption(config, option)).toBe(has)
  expect(isBuildOptionReported(config, option)).toBe(reported)
})

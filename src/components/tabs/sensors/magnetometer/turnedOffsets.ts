import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_47 } from '@/msp/board/versions'
import type { SensorSettings } from '../sensorsData'
import { ALIGNMENT_CUSTOM } from './alignment'
import { appliedMagAlignment } from './calibration'
import { times, transpose, type Vector } from './matrix'

type Alignment = Pick<SensorSettings, 'sensorAlignment'>

function matrixOf({ sensorAlignment }: Alignment) {
  const { config, isApiVersionSupported } = useFlightControllerStore()
  const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = sensorAlignment
  // Older firmware does not tell its angles.
  if (align_mag === ALIGNMENT_CUSTOM && !isApiVersionSupported(API_VERSION_1_47)) return null
  const angles = { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw }
  return appliedMagAlignment(align_mag, angles, config.flightControllerVersion)
}

/**
 * The board takes its offsets off along the axes of the craft. With another alignment, the same
 * magnetism of the craft lies along other ones.
 */
export function turnedOffsets(offsets: Vector, from: Alignment, to: Alignment): Vector {
  const [before, after] = [matrixOf(from), matrixOf(to)]
  return before && after ? times(after, times(transpose(before), offsets)) : offsets
}

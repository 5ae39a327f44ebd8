import { useFlightControllerStore } from '@/msp/board/flightController'
import { MIXER_TYPES } from '@/msp/board/mixerTypes'

const byMotorCount: Partial<Record<number, string>> = {
  1: 'airplane',
  3: 'tricopter',
  4: 'quad_x',
  6: 'hex_x',
}

/** The model file of a craft; what is not given is asked of the board. */
export function resolveModelName(mixer?: number, motorCount?: number): string {
  const { mixerConfig, motorConfig } = useFlightControllerStore()
  const type = MIXER_TYPES[(mixer ?? mixerConfig.mixer) - 1]
  if (type && type.model !== 'custom') return type.model
  if (type?.name === 'Custom Airplane') return 'airplane'
  if (type?.name === 'Custom Tricopter') return 'tricopter'
  const model = type?.name === 'Custom' && byMotorCount[motorCount ?? motorConfig.motor_count]
  return model || 'fallback'
}

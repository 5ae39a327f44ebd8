import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { useFlightControllerStore } from './flightController'

/** The camera modes do something else with a camera that the board controls over a serial port. */
const cameraModes: Partial<Record<number, TextKeyWith>> = {
  32: 'modeCameraWifi',
  33: 'modeCameraPower',
  34: 'modeCameraChangeMode',
}

/** What a flight mode is called on the screen, from its id and the name that the board gives it. */
export function getModeDisplayName(id: number, name: string): string {
  const key = cameraModes[id]
  if (!key) return name
  const { serialConfig } = useFlightControllerStore()
  const controlsCamera = serialConfig.ports.some(({ functions }) =>
    functions.includes('RUNCAM_DEVICE_CONTROL'),
  )
  return controlsCamera ? t(key) : name
}

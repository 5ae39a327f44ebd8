import type { BuildOption } from './buildOptions'

/** Motor protocols with the build option that each needs, in the order of their numbers. */
const protocols: Record<string, BuildOption | undefined> = {
  PWM_OUTPUT: 'USE_PWM_OUTPUT',
  ONESHOT125: 'USE_ONESHOT',
  ONESHOT42: 'USE_ONESHOT',
  MULTISHOT: 'USE_MULTISHOT',
  BRUSHED: 'USE_BRUSHED',
  DSHOT150: 'USE_DSHOT',
  DSHOT300: 'USE_DSHOT',
  DSHOT600: 'USE_DSHOT',
  PROSHOT1000: 'USE_PROSHOT',
  DISABLED: undefined,
}

export const EscProtocol = {
  GetAvailableProtocols: () => Object.keys(protocols),
  GetBuildOption: (protocol: string) => protocols[protocol],
}

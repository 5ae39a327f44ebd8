import { i18n, t } from '@/shell/i18n'

/** What a channel of the radio is called, counted from 0. */
export function channelName(channel: number): string {
  const sticks = [
    'controlAxisRoll',
    'controlAxisPitch',
    'controlAxisYaw',
    'controlAxisThrottle',
  ] as const
  const aux = channel - sticks.length + 1
  const key = sticks[channel] ?? `controlAxisAux${aux}`
  // Some day a receiver will have more channels than there are texts.
  return i18n.existsMessage(key) ? t(key) : `AUX ${aux}`
}

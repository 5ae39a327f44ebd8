import { connectMsp } from './connectMsp'
import { kinds, ownBytes } from './messages/profiles'

export type ProfileKind = 'pid' | 'rate'
/** Those in use, counted from 0. */
export type Profiles = Record<ProfileKind, number>

/** A board of which each profile differs from the others. Its radio can select one at any moment. */
export async function connectProfiles(first: Profiles = { pid: 0, rate: 0 }) {
  localStorage.clear()
  const board = await connectMsp({ api: '1.49' })
  board.store.config.deviceIdentifier = 'one'
  const { settings, firmware } = board
  const tell = (code: number, ...payload: number[]) => {
    const handler = firmware.messages[code]
    if (typeof handler === 'function') handler(Uint8Array.from(payload), board)
  }
  const select = (kind: ProfileKind, profile: number) => tell(210, kinds[kind].flag | profile)
  for (const profile of [3, 2, 1, 0]) {
    select('pid', profile)
    select('rate', profile)
    settings.read(112)[1] = 50 + profile
    settings.read(92)[9] = 70 + profile
    settings.read(111)[0] = 20 + profile
    // Only gains of the first one are those that its sliders give.
    if (profile === 0) tell(141, ...settings.read(140))
  }
  select('pid', first.pid)
  select('rate', first.rate)
  settings.save()

  /** What it would find at its next start, by kind, profile and message. */
  const stored = () =>
    (['pid', 'rate'] as const).map((kind) => {
      const { at, count, codes } = kinds[kind]
      const inUse = settings.stored[150]?.[at]
      return Array.from({ length: count }, (_, profile) =>
        codes.map((code) => {
          const place = profile === inUse ? code : `${code}/${profile}`
          const bytes = settings.stored[place] ?? settings.asNew(code)
          // Any save switches sliders off that the gains do not follow.
          if (code === 140) return String(bytes.subarray(1))
          return String(ownBytes[code]?.map((own) => bytes[own]) ?? bytes)
        }),
      )
    })

  return {
    board,
    select,
    stored,
    /** From now on, the radio selects a profile when the board has got so many messages. */
    selectAt(message: number, kind: ProfileKind, profile: number) {
      board.on('request', () => {
        if (board.requests.length === message) select(kind, profile)
      })
    },
  }
}

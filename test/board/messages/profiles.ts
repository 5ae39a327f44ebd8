import type { Settings, Subject } from '../state'

/** A profile's replies, and where MSP_STATUS_EX tells which profile is in use. */
interface Kind {
  codes: (number | string)[]
  at: number
  count: number
  /** What MSP_SELECT_SETTING adds to the number of a profile. */
  flag: number
}
export const kinds = {
  pid: { codes: [92, 94, 112, 140, 169, '12294/3'], at: 10, count: 4, flag: 0 },
  rate: { codes: [111, '12294/4'], at: 14, count: 4, flag: 128 },
  battery: { codes: [32, '12294/11'], at: 29, count: 3, flag: 64 },
} satisfies Record<string, Kind>

/** Of some replies, only these bytes belong to the profile: D-term and yaw, of all filters. */
export const ownBytes: Record<string, number[]> = {
  92: [1, 2, 3, 4, 9, 10, 11, 12, 17, 26, 27, 28, 33, 34, 35, 36, 47],
}

const inUse = ({ at }: Kind, settings: Settings) => settings.read(150)[at] ?? 0

/** A profile's bytes in the reply, and around them those that belong to none. */
function lay(bytes: Uint8Array, code: number | string, settings: Settings) {
  const own = ownBytes[code]
  const isOwn = (at: number) => !own || own.includes(at)
  const around = settings.live[code] ?? bytes
  settings.live[code] = bytes.map((byte, at) => (isOwn(at) ? byte : (around[at] ?? byte)))
}

/** The profile in use lies where the replies are; the others wait beside it, under their number. */
function select(kind: Kind, profile: number, settings: Settings) {
  if (!(profile < kind.count)) throw new Error('there is no such profile')
  const { live } = settings
  for (const code of kind.codes) {
    live[`${code}/${inUse(kind, settings)}`] = settings.read(code)
    lay(live[`${code}/${profile}`] ?? settings.asNew(code), code, settings)
  }
  settings.read(150)[kind.at] = profile
}

function copy(kind: Kind, from: number, to: number, settings: Settings) {
  const { live } = settings
  const used = inUse(kind, settings)
  for (const code of kind.codes) {
    const source = live[from === used ? code : `${code}/${from}`] ?? settings.asNew(code)
    if (to === used) lay(source, code, settings)
    else live[`${code}/${to}`] = source.slice()
  }
}

export const subject = (): Subject => ({
  messages: {
    // MSP_SELECT_SETTING
    210([choice = 0], { settings }) {
      const kind = choice & 128 ? kinds.rate : choice & 64 ? kinds.battery : kinds.pid
      select(kind, choice & 63, settings)
      return []
    },
    // MSP_COPY_PROFILE
    183([type, to = 0, from = 0], { settings }) {
      copy(type === 1 ? kinds.rate : kinds.pid, from, to, settings)
      return []
    },
    // MSP_SET_RESET_CURR_PID
    219(_, { settings }) {
      for (const code of kinds.pid.codes) lay(settings.asNew(code), code, settings)
      return []
    },
  },
  commands: {
    profile(words, { settings }) {
      if (words) select(kinds.pid, Number(words), settings)
      return [`profile ${inUse(kinds.pid, settings)}`]
    },
    rateprofile(words, { settings }) {
      if (words) select(kinds.rate, Number(words), settings)
      return [`rateprofile ${inUse(kinds.rate, settings)}`]
    },
  },
})

import type { Settings, Subject } from '../state'

/** A profile's replies, and where MSP_STATUS_EX tells which profile is in use. */
interface Kind {
  codes: (number | string)[]
  at: number
  count: number
}
const pid: Kind = { codes: [94, 112, 140, 169, '12294/3'], at: 10, count: 4 }
const rate: Kind = { codes: [111, '12294/4'], at: 14, count: 4 }
const battery: Kind = { codes: [32, '12294/11'], at: 29, count: 3 }

const inUse = ({ at }: Kind, settings: Settings) => settings.read(150)[at] ?? 0

/** The profile in use lies where the replies are; the others wait beside it, under their number. */
function select(kind: Kind, profile: number, settings: Settings) {
  if (!(profile < kind.count)) throw new Error('there is no such profile')
  const { live } = settings
  for (const code of kind.codes) {
    live[`${code}/${inUse(kind, settings)}`] = settings.read(code)
    live[code] = live[`${code}/${profile}`]?.slice() ?? settings.asNew(code)
  }
  settings.read(150)[kind.at] = profile
}

function copy(kind: Kind, from: number, to: number, settings: Settings) {
  const { live } = settings
  for (const code of kind.codes) {
    const place = (profile: number) =>
      profile === inUse(kind, settings) ? code : `${code}/${profile}`
    live[place(to)] = live[place(from)]?.slice() ?? settings.asNew(code)
  }
}

export const subject = (): Subject => ({
  messages: {
    // MSP_SELECT_SETTING
    210([choice = 0], { settings }) {
      const kind = choice & 128 ? rate : choice & 64 ? battery : pid
      select(kind, choice & 63, settings)
      return []
    },
    // MSP_COPY_PROFILE
    183([type, to = 0, from = 0], { settings }) {
      copy(type === 1 ? rate : pid, from, to, settings)
      return []
    },
    // MSP_SET_RESET_CURR_PID
    219(_, { settings }) {
      for (const code of pid.codes) settings.live[code] = settings.asNew(code)
      return []
    },
  },
  commands: {
    profile(words, { settings }) {
      if (words) select(pid, Number(words), settings)
      return [`profile ${inUse(pid, settings)}`]
    },
    rateprofile(words, { settings }) {
      if (words) select(rate, Number(words), settings)
      return [`rateprofile ${inUse(rate, settings)}`]
    },
  },
})

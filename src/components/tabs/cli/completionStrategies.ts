import type { CliCache } from '@/msp/cli/cliAutocomplete'

/** What becomes of the input when a candidate is chosen; nothing leaves it as it is. */
interface Choice {
  text: string
  /** The next part can be chosen at once. */
  reopen?: boolean
  /** Enter also sends it. */
  send?: boolean
}

export interface Strategy {
  /** Covers the whole input. */
  match: RegExp
  /** The group that is being completed. */
  index: number
  /** From so many letters on, candidates show by themselves; without it only when asked for. */
  minLength?: number
  /** Candidates begin with the term, and do not just hold it. */
  fromStart?: boolean
  /** They fit whatever has been typed. */
  isHint?: boolean
  /** Changes settings: Enter never puts in what the pilot has neither typed nor chosen. */
  changesSettings?: boolean
  candidates: (term: string, groups: string[]) => readonly string[]
  choose: (candidate: string, groups: string[]) => Choice | undefined
}

const hasText = (text = '') => text !== ''

/** Completes the last word of a command, and goes on to the next. */
function word(
  match: RegExp,
  candidates: Strategy['candidates'],
  { minLength = 1, ...more }: Partial<Strategy> & { send?: 'always' | 'typed' } = {},
): Strategy {
  const { send } = more
  return {
    match,
    index: 2,
    minLength,
    candidates,
    choose: (candidate, [, prefix = '', term]) => ({
      text: `${prefix}${candidate} `,
      send: send === 'always' || (send === 'typed' && hasText(term)),
    }),
    ...more,
  }
}

/** How each command is completed; the first that has something to offer wins. */
export function completionStrategies(cache: CliCache, resourceList: 'show' | 'list'): Strategy[] {
  const { resourcesCount, settingsAcceptedValues } = cache
  const countOf = (name = '') => resourcesCount.get(name.toUpperCase()) ?? 0
  const valuesOf = (name = '') => settingsAcceptedValues.get(name.toLowerCase())

  return [
    {
      ...word(/^(\s*)(\w*)$/, () => cache.commands, { fromStart: true }),
      minLength: undefined,
    },
    word(
      /^(\s*get\s+)(\w*)$/i,
      (term) => {
        const held = cache.settings.filter((name) =>
          name.toLowerCase().includes(term.toLowerCase()),
        )
        return hasText(term) && held.length > 1 ? [term, ...cache.settings] : cache.settings
      },
      { minLength: 3, send: 'always' },
    ),
    word(/^(\s*set\s+)(\w*)$/i, () => cache.settings, { minLength: 3 }),
    {
      match: /^(\s*set\s+\w+\s*)$/i,
      index: 1,
      isHint: true,
      candidates: () => ['='],
      choose: (_, [input = '']) => ({ text: `${input}= `, reopen: true }),
    },
    {
      match: /^(\s*set\s+(\w+))\s*=\s*(\S.*)?$/i,
      index: 3,
      minLength: 0,
      changesSettings: true,
      candidates: (_, [, , name]) => {
        const values = valuesOf(name)
        return Array.isArray(values) ? values : []
      },
      choose: (value, [, start = '']) => ({ text: `${start} = ${value}`, send: true }),
    },
    {
      match: /^(\s*set\s+(\w+))\s*=\s*(\S.*)?$/i,
      index: 3,
      isHint: true,
      candidates: (_, [, , name]) => {
        const values = valuesOf(name)
        return typeof values === 'string' ? [values] : []
      },
      choose: (_, [, start = '', , typed = '']) => ({
        text: `${start} = ${typed}`,
        send: hasText(typed),
      }),
    },
    word(/^(\s*resource\s+)(\w*)$/i, () => [resourceList, ...cache.resources], {
      choose: (name, [, prefix = '']) => ({
        text: `${prefix}${name} `,
        reopen: name === resourceList || countOf(name) > 0,
        send: name === resourceList,
      }),
    }),
    {
      match: /^(\s*resource\s+(\w+)\s+)(\d*)$/i,
      index: 3,
      isHint: true,
      candidates: (_, [, , name]) => (countOf(name) > 1 ? [`<1-${countOf(name)}>`] : []),
      choose: (_, [input = '', , , digits]) =>
        hasText(digits) ? { text: `${input} `, reopen: true } : undefined,
    },
    {
      match: /^(\s*resource\s+(\w+)\s+(?:(\d+)\s+)?)(\w*)$/i,
      index: 4,
      isHint: true,
      changesSettings: true,
      candidates: (term, [, , name, index]) => {
        if (countOf(name) !== 1 && !(countOf(name) > 1 && hasText(index))) return []
        if (term === '') return ['<pin>', 'none']
        return 'none'.startsWith(term.toLowerCase()) ? ['none'] : ['<pin>']
      },
      choose: (candidate, [, prefix = '']) =>
        candidate === 'none' ? { text: `${prefix}none `, send: true } : undefined,
    },
    {
      match: /^(\s*(feature|beeper)\s+(-?))(\w*)$/i,
      index: 4,
      minLength: 1,
      changesSettings: true,
      candidates: (_, [, , command = '', minus]) => {
        const names = command.toLowerCase() === 'feature' ? cache.feature : cache.beeper
        return hasText(minus) ? names : ['-', 'list', ...names]
      },
      choose: (candidate, [, prefix = '', , , term]) =>
        candidate === '-'
          ? { text: `${prefix}-`, reopen: true }
          : { text: `${prefix}${candidate} `, send: hasText(term) },
    },
    word(/^(\s*mixer\s+)(\w*)$/i, () => cache.mixers, { send: 'always', changesSettings: true }),
    word(/^(\s*resource\s+show\s+)(\w*)$/i, () => ['all'], { fromStart: true, send: 'always' }),
    word(/^(\s*diff\s+)(\w*)$/i, () => ['all', 'hardware', 'master', 'profile', 'rates'], {
      fromStart: true,
      send: 'always',
    }),
    word(/^(\s*diff\s+\w+\s+)(\w*)$/i, () => ['bare', 'defaults'], {
      fromStart: true,
      send: 'always',
    }),
  ]
}

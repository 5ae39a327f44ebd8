import { reactive } from 'vue'
import { useConnectionStore } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { addTimeout, removeTimeout } from '@/shell/timers'
import { useFlightControllerStore } from '../board/flightController'

/** Without a line for so long, the board has lost the thread. */
export const autocompleteWatchdogMs = 3000
/** For so long, late answers of a failed build are kept out of the window. */
const autocompleteDrainMs = 2 * autocompleteWatchdogMs
const deferMs = 250

const watchdog = 'autocomplete_builder_watchdog'
const drain = 'autocomplete_builder_drain'
const defer = 'autocomplete_builder_defer'

const emptyCache = () => ({
  commands: [] as string[],
  resources: [] as string[],
  /** How many pins the board has for each, by its name in capitals. */
  resourcesCount: new Map<string, number>(),
  settings: [] as string[],
  /** A list of values, or a line that tells their range; by the setting's name in small letters. */
  settingsAcceptedValues: new Map<string, string[] | string>(),
  feature: [] as string[],
  beeper: ['ALL'],
  mixers: [] as string[],
})
export type CliCache = ReturnType<typeof emptyCache>

type BuilderState =
  | 'reset'
  | 'init'
  | 'parse-help'
  | 'parse-dump'
  | 'parse-get'
  | 'parse-mixer list'
  | 'done'
  | 'fail'

const builder = reactive({
  state: 'reset' as BuilderState,
  numFails: 0,
  draining: false,
  /** A line that comes back where the answer to a command ends. */
  sentinel: '',
  commandSequence: [] as ('help' | 'dump' | 'get' | 'mixer list')[],
  /** The setting whose values are being read. */
  currentSetting: null as string | null,
})
let cache: CliCache | undefined

interface Console {
  sendLine: (line: string) => unknown
  writeToOutput: (text: string) => void
  isIdle: () => boolean
}
let terminal: Console | undefined

const splitValueList = (text: string) => text.split(/\s*,\s*/)

function wordAfter(command: string, line: string): string | undefined {
  return new RegExp(`^${command}\\s+-?(\\w+)`, 'i').exec(line)?.[1]
}

/** What a line of each answer adds to the cache. */
const parsers: Partial<Record<BuilderState, (line: string, cache: CliCache) => void>> = {
  'parse-help'(line, { commands }) {
    const [command] = /^\w+/.exec(line) ?? []
    if (command) commands.push(command)
  },
  'parse-dump'(line, { resourcesCount, feature, beeper }) {
    const resource = wordAfter('resource', line)?.toUpperCase()
    if (resource) resourcesCount.set(resource, (resourcesCount.get(resource) ?? 0) + 1)
    const [featureName, beeperName] = [wordAfter('feature', line), wordAfter('beeper', line)]
    if (featureName) feature.push(featureName)
    if (beeperName) beeper.push(beeperName)
  },
  'parse-get'(line, { settings, settingsAcceptedValues }) {
    const [, setting] = /^(\w+)\s*=/.exec(line) ?? []
    if (setting) {
      settings.push(setting)
      builder.currentSetting = setting.toLowerCase()
      return
    }
    const [, label = '', rest = ''] = /^([^:]+):\s*(.+)$/.exec(line) ?? []
    if (!builder.currentSetting) return
    if (/values/i.test(label)) {
      settingsAcceptedValues.set(builder.currentSetting, splitValueList(rest).sort())
    } else if (/range|length/i.test(label)) {
      settingsAcceptedValues.set(builder.currentSetting, line)
    }
  },
  'parse-mixer list'(line, cache) {
    const [, names] = /:(.*)$/.exec(line) ?? []
    if (names !== undefined) cache.mixers = ['list', ...names.split(/\s+/).filter(Boolean)]
  },
}

function finishCache(built: CliCache) {
  const { compare } = new Intl.Collator(undefined, { ignorePunctuation: true })
  for (const names of [built.settings, built.commands, built.feature, built.beeper]) {
    names.sort(compare)
  }
  built.resources = [...built.resourcesCount.keys()].sort(compare)
}

const restartWatchdog = () => {
  removeTimeout(watchdog)
  addTimeout(watchdog, giveUp, autocompleteWatchdogMs)
}

function giveUp() {
  builder.numFails++
  if (builder.numFails === 1) {
    builder.state = 'reset'
    return cliAutocomplete.builderStart()
  }
  builder.state = 'fail'
  builder.draining = true
  removeTimeout(drain)
  addTimeout(drain, cliAutocomplete.endDraining, autocompleteDrainMs)
  terminal?.writeToOutput('Failed!\n# ')
  eventBus.$emit('autocomplete:build:stop')
}

function askNext() {
  const command = builder.commandSequence.shift()
  if (command && cliAutocomplete.configEnabled) {
    builder.state = `parse-${command}`
    terminal?.sendLine(command)
    terminal?.sendLine(builder.sentinel)
    return
  }
  removeTimeout(watchdog)
  if (cliAutocomplete.configEnabled) {
    if (cache) finishCache(cache)
    terminal?.writeToOutput('Done!\n# ')
    builder.state = 'done'
  } else {
    terminal?.writeToOutput('Cancelled!\n# ')
    cliAutocomplete.cleanup()
  }
  eventBus.$emit('autocomplete:build:stop')
}

/**
 * What the command line can complete. The board itself is asked, each time that its command line is
 * entered, and its answers stay out of the pilot's sight.
 */
export const cliAutocomplete = {
  configEnabled: false,
  builder: builder as Readonly<typeof builder>,
  get cache(): CliCache | undefined {
    return cache
  },

  setEnabled(on: boolean): void {
    if (cliAutocomplete.configEnabled === on) return
    cliAutocomplete.configEnabled = on
    const { cliActive, cliValid } = useConnectionStore()
    if (!cliActive || !cliValid) return
    if (cliAutocomplete.isEnabled()) cliAutocomplete.builderStart()
    else if (!cliAutocomplete.isBuilding()) cliAutocomplete.cleanup()
  },

  isEnabled(): boolean {
    if (cliAutocomplete.isBuilding()) return true
    const { flightControllerIdentifier } = useFlightControllerStore().config
    return (
      cliAutocomplete.configEnabled &&
      flightControllerIdentifier === 'DRVL' &&
      builder.state !== 'fail'
    )
  },

  /** For a command of the pilot's: rather he sees a late answer than that he misses his own. */
  endDraining(): void {
    removeTimeout(drain)
    builder.draining = false
  },

  isBuilding: (): boolean => !['reset', 'done', 'fail'].includes(builder.state),
  isSuppressingOutput: (): boolean => cliAutocomplete.isBuilding() || builder.draining,

  initialize(console: Console): void {
    terminal = console
    cliAutocomplete.cleanup()
  },

  cleanup(): void {
    for (const name of [watchdog, defer]) removeTimeout(name)
    cliAutocomplete.endDraining()
    Object.assign(builder, { state: 'reset', numFails: 0 })
  },

  builderStart(): void {
    if (builder.state !== 'reset') return
    removeTimeout(defer)
    if (terminal && !terminal.isIdle()) {
      addTimeout(defer, cliAutocomplete.builderStart, deferMs)
      return
    }
    cache = emptyCache()
    Object.assign(builder, {
      state: 'init',
      sentinel: `# ${Math.random()}`,
      commandSequence: ['help', 'dump', 'get', 'mixer list'],
      currentSetting: null,
    })
    terminal?.writeToOutput('\n# Building AutoComplete Cache ... ')
    terminal?.sendLine(builder.sentinel)
    restartWatchdog()
    eventBus.$emit('autocomplete:build:start')
  },

  /** Takes a line that the pilot does not see. */
  parseSuppressedLine(line: string): void {
    const isEnd = line.includes(builder.sentinel)
    if (builder.draining) {
      if (isEnd) cliAutocomplete.endDraining()
      return
    }
    restartWatchdog()
    if (isEnd) askNext()
    else if (cache) parsers[builder.state]?.(line, cache)
  },
}

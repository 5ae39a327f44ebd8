import { buildApi } from '@/account/buildApi'
import type { BuildOption, BuildOptions, Commit, TargetRecord } from '@/account/buildApi'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { isExpertMode } from '@/shell/expertMode'
import { t } from '@/shell/i18n'
import { getConfig, setConfig } from '@/shell/settings'
import type { FlasherState } from './flasherState'

/** What the build service compiles into a firmware. */

/** A firmware has one of each, in the order in which the service wants them. */
export const protocols = ['radio', 'telemetry', 'osd', 'motor'] as const
export type Protocol = (typeof protocols)[number]

interface Choice {
  label: string
  value: string
  default?: boolean
  includesTelemetry?: boolean
}

export interface BuildChoices {
  /** Without any of the options. */
  coreBuildMode: boolean
  /** Whether the lists are those of the chosen release. */
  lists: 'loading' | 'loaded' | 'missing'
  protocolOptions: Record<Protocol, Choice[]>
  /** By value, which is empty for none. */
  selectedProtocols: Record<Protocol, string>
  generalOptions: Choice[]
  selectedOptions: string[]
  /** Words with blanks between them, for experts. */
  customDefines: string
  /** What a development release can be built from. None chosen is the newest state. */
  commitOptions: Choice[]
  selectedCommit: string | undefined
}

export const createBuildChoices = (): BuildChoices => ({
  coreBuildMode: false,
  lists: 'loading',
  protocolOptions: { radio: [], telemetry: [], osd: [], motor: [] },
  selectedProtocols: { radio: '', telemetry: '', osd: '', motor: '' },
  generalOptions: [],
  selectedOptions: [],
  customDefines: '',
  commitOptions: [],
  selectedCommit: undefined,
})

/** Whether the pilot has a say in what is built. */
export const hasOptions = ({ build, targetDetail }: FlasherState) =>
  targetDetail?.cloudBuild === true && !build.coreBuildMode

export const isDevelopment = (target: TargetRecord | null) =>
  target?.cloudBuild === true && target.releaseType === 'Unstable'

const isList = (list: unknown, ...texts: string[]) =>
  Array.isArray(list) &&
  list.every((entry: Record<string, unknown> | null) =>
    texts.every((text) => typeof entry?.[text] === 'string'),
  )

const isRecordOfOptions = (answer: BuildOptions | null): answer is BuildOptions =>
  [
    answer?.radioProtocols,
    answer?.telemetryProtocols,
    answer?.motorProtocols,
    answer?.generalOptions,
  ].every((list) => isList(list, 'name', 'value'))

const toChoice = ({ name, ...option }: BuildOption): Choice => ({ label: name, ...option })

/** Offers the options of a release, and chooses what the board was built with before. */
export function populateBuildOptions(build: BuildChoices, record: BuildOptions): void {
  const ofBoard = useFlightControllerStore().config.buildOptions
  const { generalOptions } = record
  const osd = generalOptions.filter(({ group }) => group === 'OSD')
  build.protocolOptions = {
    radio: record.radioProtocols.map(toChoice),
    telemetry: record.telemetryProtocols.map(toChoice),
    // Which one is right depends on the craft, so none is chosen for the pilot.
    osd: [
      { label: t('firmwareFlasherOsdProtocolNone'), value: '' },
      ...osd.map(({ name, groupedName = name, value }) => ({ label: groupedName, value })),
    ],
    motor: record.motorProtocols.map(toChoice),
  }
  for (const protocol of protocols) {
    const options = build.protocolOptions[protocol]
    const chosen =
      options.find(({ value }) => ofBoard.includes(value)) ??
      options.find((option) => option.default) ??
      options.find(({ value }) => value === build.selectedProtocols[protocol])
    build.selectedProtocols[protocol] = chosen?.value ?? ''
  }
  build.generalOptions = generalOptions.filter(({ group }) => !group).map(toChoice)
  build.selectedOptions = build.generalOptions
    .filter((option) => (ofBoard.length > 0 ? ofBoard.includes(option.value) : option.default))
    .map(({ value }) => value)

  const { ffRadioProtocol } = getConfig('ffRadioProtocol')
  const saved = build.protocolOptions.radio.find(({ value }) => value === ffRadioProtocol)
  if (saved) build.selectedProtocols.radio = saved.value
  updateTelemetryAvailability(build)
}

/** What the service is told when the radio protocol brings its own telemetry. */
const included = '-1'

export const isTelemetryIncluded = ({ selectedProtocols }: BuildChoices) =>
  selectedProtocols.telemetry === included

function updateTelemetryAvailability({ protocolOptions, selectedProtocols }: BuildChoices) {
  const radio = protocolOptions.radio.find(({ value }) => value === selectedProtocols.radio)
  const others = protocolOptions.telemetry.filter(({ value }) => value !== included)
  protocolOptions.telemetry = others
  if (radio?.includesTelemetry) {
    const label = t('firmwareFlasherOptionLabelTelemetryProtocolIncluded')
    protocolOptions.telemetry = [{ label, value: included }, ...others]
    selectedProtocols.telemetry = included
  } else if (selectedProtocols.telemetry === included) {
    const usual = others.find((option) => option.default) ?? others[0]
    selectedProtocols.telemetry = usual?.value ?? ''
  }
}

export function selectProtocol(build: BuildChoices, protocol: Protocol, value: string): void {
  build.selectedProtocols[protocol] = value
  if (protocol !== 'radio') return
  setConfig({ ffRadioProtocol: value })
  updateTelemetryAvailability(build)
}

/** Takes what a pilot typed for a commit: its name, or the number of a pull request. */
export function onCommitCreate(build: BuildChoices, typed: string): void {
  const text = typed.trim()
  if (!text) return
  const number = /^#?(\d+)$/.exec(text)?.[1]
  const created = number
    ? { label: `PR #${number}`, value: `pull/${number}/head` }
    : { label: text, value: text }
  if (!build.commitOptions.some(({ value }) => value === created.value)) {
    build.commitOptions.push(created)
  }
  build.selectedCommit = created.value
}

/** Offers what can be built into a release, for the board and release of `targetDetail`. */
export async function loadBuildOptions(state: FlasherState, release: string): Promise<void> {
  const { build, targetDetail } = state
  // By the time of an answer, the pilot may have chosen another board or release.
  const isChosen = () => state.targetDetail === targetDetail
  Object.assign(build, { coreBuildMode: false, commitOptions: [], selectedCommit: undefined })
  if (!targetDetail?.cloudBuild) return
  build.lists = 'loading'

  async function loadOptions() {
    const options = await buildApi.loadOptions(release)
    if (!isRecordOfOptions(options)) throw new Error('The build service names no options.')
    if (!isChosen()) return
    populateBuildOptions(build, options)
    build.lists = 'loaded'
  }
  async function loadCommits() {
    const commits: Commit[] | null = await buildApi.loadCommits(release)
    if (!commits || !isList(commits, 'sha', 'message') || !isChosen()) return
    const listed = commits.map(({ sha, message }) => ({
      label: message.split('\n', 1)[0] ?? '',
      value: sha,
    }))
    // The pilot may have typed one already.
    build.commitOptions.unshift(...listed)
  }
  await Promise.all([
    loadOptions().catch((error: unknown) => {
      console.error('Failed to load build options:', error)
      if (isChosen()) build.lists = 'missing'
    }),
    isDevelopment(targetDetail) &&
      loadCommits().catch((error: unknown) => console.error('Failed to load commits:', error)),
  ])
}

interface BuildRequest {
  target: string
  release: string
  options: string[]
  commit?: string
}

/** The choices as the service wants them. */
export function buildRequest(build: BuildChoices, target: TargetRecord): BuildRequest {
  const request = { target: target.target, release: target.release }
  if (!target.cloudBuild || build.coreBuildMode) return { ...request, options: ['CORE_BUILD'] }
  const expert = isExpertMode()
  const options = [
    'CLOUD_BUILD',
    ...protocols.map((protocol) => build.selectedProtocols[protocol]),
    ...build.selectedOptions,
    ...(expert ? build.customDefines.split(/\s+/) : []),
  ]
  return {
    ...request,
    options: options.filter(Boolean),
    commit: expert && isDevelopment(target) ? build.selectedCommit : undefined,
  }
}

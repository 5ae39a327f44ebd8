import { addresses } from '@/shell/addresses'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { fieldsOf, isRecord, listOf, textOf } from '@/shell/unknown'
import {
  includedPath,
  PresetParser,
  toLines,
  type ParserSettings,
  type PresetOptionItem,
  type PresetProperties,
} from './presetParser'
import { isUrlGithubRepo, type PresetSource } from './presetSources'

/** What the index of a repository says of one preset. */
export interface PresetEntry {
  /** Its place in the repository. */
  fullPath: string
  /** Tells two copies of one preset in two repositories. */
  hash?: string
  title: string
  category: string
  author: string
  firmware_version: string[]
  keywords: string[]
  status: string
  priority: number
  hidden: boolean
  description: string
}

/** A preset whose file has been read. */
export interface Preset extends PresetEntry {
  properties: PresetProperties
  options: PresetOptionItem[]
  originalPresetCliStrings: string[]
  /** What the pilot must have read before he applies it. */
  completeWarning: string
}

const listNames = ['category', 'keywords', 'author', 'firmware_version'] as const

export interface PresetsIndex {
  majorVersion: number
  minorVersion: number
  settings: ParserSettings
  uniqueValues: Record<(typeof listNames)[number], string[]>
  statuses: string[]
  presets: PresetEntry[]
}

const textsOf = (value: unknown) => listOf(value).filter((entry) => typeof entry === 'string')

function readEntry(entry: unknown): PresetEntry[] {
  if (!isRecord(entry) || !textOf(entry.fullPath)) return []
  return [
    {
      fullPath: textOf(entry.fullPath),
      hash: textOf(entry.hash) || undefined,
      title: textOf(entry.title),
      category: textOf(entry.category),
      author: textOf(entry.author),
      firmware_version: textsOf(entry.firmware_version),
      keywords: textsOf(entry.keywords),
      status: textOf(entry.status),
      priority: typeof entry.priority === 'number' ? entry.priority : 0,
      hidden: entry.hidden === true,
      description: textOf(entry.description) || textsOf(entry.description).join('\n'),
    },
  ]
}

const directiveNames = [
  'OPTION_DIRECTIVE',
  'BEGIN_OPTION_DIRECTIVE',
  'END_OPTION_DIRECTIVE',
  'BEGIN_OPTION_GROUP_DIRECTIVE',
  'END_OPTION_GROUP_DIRECTIVE',
  'OPTION_CHECKED',
  'OPTION_UNCHECKED',
  'EXCLUSIVE_OPTION_GROUP',
]

/** Takes an index only when all that the parser goes by is there: a stranger has written it. */
export function readIndex(index: unknown): PresetsIndex {
  const settings = isRecord(index) ? index.settings : undefined
  if (!isRecord(index) || !isRecord(settings) || !Array.isArray(index.presets)) {
    throw new Error('This is no index of presets')
  }
  const directives = settings.OptionsDirectives
  const isWhole =
    textOf(settings.MetapropertyDirective) &&
    isRecord(directives) &&
    directiveNames.every((name) => textOf(directives[name])) &&
    isRecord(settings.presetsFileMetadata) &&
    isRecord(settings.MetadataTypes)
  if (!isWhole) throw new Error('The index does not say how its presets are written')
  const values = fieldsOf(index.uniqueValues)
  return {
    majorVersion: Number(index.majorVersion),
    minorVersion: Number(index.minorVersion),
    settings: settings as unknown as ParserSettings,
    uniqueValues: Object.fromEntries(
      listNames.map((name) => [name, textsOf(values[name])]),
    ) as PresetsIndex['uniqueValues'],
    statuses: textsOf(settings.PresetStatusEnum),
    presets: index.presets.flatMap(readEntry),
  }
}

const MiB = 2 ** 20
/** What one preset may bring in from other files. */
const limits = { passes: 10, files: 200, characters: 2 * MiB }

/** One source that says nothing must not hold back the others for ever. */
const patienceMs = 60_000

/** A small file may unpack to more than there is memory for: what is longer is not read. */
async function readText({ body }: Response, mostBytes: number): Promise<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let size = 0; ;) {
    const { value } = (await reader?.read()) ?? {}
    if (!value) return text + decoder.decode()
    size += value.length
    if (size > mostBytes) {
      void reader?.cancel()
      throw new Error(`The file is larger than ${mostBytes / MiB} MiB`)
    }
    text += decoder.decode(value, { stream: true })
  }
}

async function fetchText(address: string, mostBytes = 2 * MiB): Promise<string> {
  if (!isOnlineAndUnmetered()) throw new Error('The network is switched off')
  const signal = AbortSignal.timeout(patienceMs)
  const answer = await fetch(address, { cache: 'no-cache', signal })
  if (!answer.ok) throw new Error(`${address} answered ${answer.status}`)
  return readText(answer, mostBytes)
}

const withSlash = (url: string) => (url.endsWith('/') ? url : `${url}/`)

/** Where a source's files are fetched, and where a person can look at them. */
export function rootsOf({ url, gitHubBranch }: Pick<PresetSource, 'url' | 'gitHubBranch'>) {
  const page = withSlash(url.trim())
  if (!isUrlGithubRepo(url)) return { raw: page, online: page }
  const branch = gitHubBranch.trim().replace(/^\/|\/$/g, '')
  const path = page.slice(addresses.gitHub.length)
  return { raw: `${addresses.gitHubRaw}${path}${branch}/`, online: `${page}blob/${branch}/` }
}

/** One source of presets, whose index has been read. */
export class PresetsRepository {
  private readonly parser: PresetParser

  private constructor(
    readonly name: string,
    readonly official: boolean,
    private readonly roots: ReturnType<typeof rootsOf>,
    readonly index: PresetsIndex,
  ) {
    this.parser = new PresetParser(index.settings)
  }

  static async load(source: PresetSource): Promise<PresetsRepository> {
    if (!source.url) throw new Error('This source has no address')
    const roots = rootsOf(source)
    const index: unknown = JSON.parse(await fetchText(`${roots.raw}index.json`, 8 * MiB))
    return new PresetsRepository(source.name, source.official, roots, readIndex(index))
  }

  /** The page that shows the preset; by it a preset is known everywhere. */
  getPresetOnlineLink = ({ fullPath }: PresetEntry) => this.roots.online + fullPath

  removeUncheckedOptions(lines: readonly string[], options: readonly PresetOptionItem[]) {
    return this.parser.removeUncheckedOptions(lines, options)
  }

  async loadPreset(entry: PresetEntry): Promise<Preset> {
    const lines = toLines(await this.fetchFile(entry.fullPath))
    const { properties, options } = this.parser.readPresetProperties(lines)
    return {
      ...entry,
      properties,
      options,
      originalPresetCliStrings: await this.expandIncludes(lines),
      completeWarning: await this.composeWarning(properties),
    }
  }

  private fetchFile = (path: string) => fetchText(this.roots.raw + path)

  /** Puts files in the places of the lines that name them, and of those within them. */
  private async expandIncludes(lines: string[]): Promise<string[]> {
    const files = new Map<string, string[]>()
    let expanded = lines
    for (let pass = 0; ; pass++) {
      const paths = new Set(expanded.flatMap((line) => includedPath(line) ?? []))
      if (paths.size === 0) return expanded
      const missing = [...paths].filter((path) => !files.has(path))
      if (pass === limits.passes || files.size + missing.length > limits.files) {
        throw new Error('The preset includes too many files')
      }
      const contents = await Promise.all(missing.map(this.fetchFile))
      missing.forEach((path, i) => files.set(path, toLines(contents[i] ?? '')))
      // Each pass may multiply the text: it is measured before it is made.
      const size = expanded.reduce((sum, line) => {
        const included = files.get(includedPath(line) ?? '') ?? [line]
        return sum + included.reduce((length, part) => length + part.length + 1, 0)
      }, 0)
      if (size > limits.characters) throw new Error('The preset is too large')
      expanded = expanded.flatMap((line) => files.get(includedPath(line) ?? '') ?? [line])
    }
  }

  private async composeWarning(properties: PresetProperties): Promise<string> {
    const { warning, disclaimer, include_warning, include_disclaimer } = properties
    const own = [warning, disclaimer].filter(Boolean).map(String)
    const paths = [include_warning, include_disclaimer].flatMap((list) =>
      Array.isArray(list) ? list : [],
    )
    if (paths.length > limits.files) throw new Error('The preset includes too many warnings')
    const included = (await Promise.all(paths.map(this.fetchFile))).join('\n')
    return [...own, included].join('\n').trim()
  }
}

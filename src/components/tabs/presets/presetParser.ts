/** How the index of a repository says that its preset files are written. */
export interface ParserSettings {
  MetapropertyDirective: string
  OptionsDirectives: Record<
    | 'OPTION_DIRECTIVE'
    | 'BEGIN_OPTION_DIRECTIVE'
    | 'END_OPTION_DIRECTIVE'
    | 'BEGIN_OPTION_GROUP_DIRECTIVE'
    | 'END_OPTION_GROUP_DIRECTIVE'
    | 'OPTION_CHECKED'
    | 'OPTION_UNCHECKED'
    | 'EXCLUSIVE_OPTION_GROUP',
    string
  >
  presetsFileMetadata: Record<string, { type?: string } | undefined>
  MetadataTypes: Record<string, string>
  PresetStatusEnum?: unknown
}

export interface PresetOption {
  /** The place in the tree: "2", or "1.0" within a group. */
  id: string
  name: string
  /** On by default, or by the pilot's choice. */
  checked: boolean
}
export interface PresetOptionGroup {
  id: string
  name: string
  isExclusive: boolean
  childs: PresetOption[]
}
export type PresetOptionItem = PresetOption | PresetOptionGroup

/** The same options, of which those with these ids are on. */
export function chooseOptions(
  options: readonly PresetOptionItem[],
  ids: readonly string[],
): PresetOptionItem[] {
  const choose = (option: PresetOption) => ({ ...option, checked: ids.includes(option.id) })
  return options.map((item) =>
    'childs' in item ? { ...item, childs: item.childs.map(choose) } : choose(item),
  )
}

const propertyNames = [
  'description',
  'discussion',
  'warning',
  'disclaimer',
  'include_warning',
  'include_disclaimer',
  'force_options_review',
  'parser',
] as const
type Property = string | string[] | boolean | undefined
export type PresetProperties = Partial<Record<(typeof propertyNames)[number], Property>>

const includeLine = /^#\$ +INCLUDE: +(\S+)$/

/** The path of the file that a line puts in its place. */
export const includedPath = (line: string): string | undefined => includeLine.exec(line)?.[1]

export const toLines = (text: string) => text.split('\n').map((line) => line.trim())

const withoutAll = (text: string, marker: string) => {
  if (!marker) return text
  const parts: string[] = []
  let rest = text
  for (;;) {
    const at = rest.toLowerCase().indexOf(marker.toLowerCase())
    if (at === -1) return [...parts, rest].join('')
    parts.push(rest.slice(0, at))
    rest = rest.slice(at + marker.length)
  }
}
/** A colon separates what a line is from its name. */
const nameOf = (text: string) => text.trim().replace(/^:/, '').trim()

export class PresetParser {
  constructor(private readonly settings: ParserSettings) {}

  /** The text behind the mark of a directive; nothing for a command. */
  private directive(line: string): string | undefined {
    const { MetapropertyDirective: mark } = this.settings
    const trimmed = line.trim()
    return trimmed.startsWith(mark) ? trimmed.slice(mark.length).trim() : undefined
  }

  /** The name of the option that a line begins; nothing for another line. */
  private optionName(body: string): string | undefined {
    const { BEGIN_OPTION_DIRECTIVE, OPTION_CHECKED, OPTION_UNCHECKED } =
      this.settings.OptionsDirectives
    if (!body.toLowerCase().startsWith(BEGIN_OPTION_DIRECTIVE)) return undefined
    const rest = body.slice(BEGIN_OPTION_DIRECTIVE.length)
    // The longer marker first: one may hold the other.
    return nameOf(
      [OPTION_UNCHECKED, OPTION_CHECKED]
        .toSorted((a, b) => b.length - a.length)
        .reduce(withoutAll, rest),
    )
  }

  /** The group that a line begins. */
  private groupOf(body: string): Pick<PresetOptionGroup, 'name' | 'isExclusive'> | undefined {
    const { BEGIN_OPTION_GROUP_DIRECTIVE: begin, EXCLUSIVE_OPTION_GROUP: exclusive } =
      this.settings.OptionsDirectives
    const lower = body.toLowerCase()
    if (!lower.startsWith(begin)) return undefined
    const marker = lower.lastIndexOf(exclusive)
    const start = marker < 0 ? begin.length : marker + exclusive.length
    return { name: nameOf(body.slice(start)), isExclusive: marker >= 0 }
  }

  private readValue(name: string, value: string, before: Property): Property {
    const { MetadataTypes: types, presetsFileMetadata } = this.settings
    const type = presetsFileMetadata[name]?.type
    if (type === undefined) {
      console.error(`Parcing preset: no metadata for the property '${name}'`)
      return undefined
    }
    if (type === types.STRING_ARRAY || type === types.FILE_PATH_ARRAY) {
      return [...(Array.isArray(before) ? before : []), value]
    }
    if (type === types.STRING || type === types.FILE_PATH || type === types.PARSER) return value
    if (type === types.BOOLEAN) return ['true', 'yes'].includes(value.toLowerCase())
    console.error(`Parcing preset: unknown property type '${type}' for the property '${name}'`)
    return undefined
  }

  /** What a preset's own file says of it, and what the pilot may choose. */
  readPresetProperties(lines: readonly string[]): {
    properties: PresetProperties
    options: PresetOptionItem[]
  } {
    const marks = this.settings.OptionsDirectives
    const properties: PresetProperties = {}
    const options: PresetOptionItem[] = []
    let group: PresetOptionGroup | undefined

    for (const line of lines) {
      const body = this.directive(line)
      if (body === undefined) continue
      const lower = body.toLowerCase()
      const property = propertyNames.find((name) => lower.startsWith(`${name}:`))
      const option = this.optionName(body)
      const begun = this.groupOf(body)
      if (property) {
        const value = body.slice(property.length + 1).trim()
        properties[property] = this.readValue(property, value, properties[property])
      } else if (option !== undefined) {
        const siblings = group?.childs ?? options
        const id = group ? `${group.id}.${siblings.length}` : `${siblings.length}`
        const rest = withoutAll(lower, marks.OPTION_UNCHECKED)
        const checked = rest.includes(marks.OPTION_CHECKED)
        siblings.push({ id, name: option, checked })
      } else if (begun) {
        group = { id: `${options.length}`, ...begun, childs: [] }
        options.push(group)
      } else if (lower.startsWith(marks.END_OPTION_GROUP_DIRECTIVE)) {
        group = undefined
      }
    }
    return { properties, options }
  }

  /** The commands that are left for the options that are on, without all directives. */
  removeUncheckedOptions(lines: readonly string[], options: readonly PresetOptionItem[]): string[] {
    const { END_OPTION_DIRECTIVE, END_OPTION_GROUP_DIRECTIVE } = this.settings.OptionsDirectives
    const all = options.flatMap((item) =>
      'childs' in item ? item.childs.map((option) => ({ ...option, group: item.name })) : item,
    )
    let group: string | undefined
    // Groups may have options of the same name. One in an included file is known by its name alone.
    const isOn = (name: string) => {
      const named = all.filter((option) => option.name.toLowerCase() === name.toLowerCase())
      const own = named.filter((option) => ('group' in option ? option.group : undefined) === group)
      return (own.length > 0 ? own : named).some(({ checked }) => checked)
    }
    const kept: string[] = []
    let isCopying = true
    for (const line of lines) {
      const body = this.directive(line)
      if (body === undefined) {
        if (isCopying && (line !== '' || kept.at(-1) !== '')) kept.push(line)
        continue
      }
      const lower = body.toLowerCase()
      const option = this.optionName(body)
      const begun = this.groupOf(body)
      if (option !== undefined) isCopying &&= isOn(option)
      else if (begun) group = begun.name
      else if (lower.startsWith(END_OPTION_GROUP_DIRECTIVE)) group = undefined
      else if (lower.startsWith(END_OPTION_DIRECTIVE)) isCopying = true
    }
    return kept
  }
}

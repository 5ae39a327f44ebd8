import { isDebugUnit, type DebugUnit } from './debugUnits'

/**
 * How a log describes its own debug fields: `Motor temperature [unit:0.1 degC]`,
 * `Phase [enum:rescuePhase_e]`, `Status [flags:ARMED|-|ERROR]`. The firmware's sources write one
 * line for several fields, `[index:0..2] Gyro {roll|pitch|yaw} [unit:dps]`; a log never does, and
 * when it does all the same, the error should say so.
 */
export interface DebugFieldAnnotation {
  label: string
  unit: DebugUnit | null
  /** From the raw value to the unit. */
  scale: number
  /** The firmware's enumeration whose names the value picks. */
  enumTag?: string
  /** Names by bit; null for a bit without one. */
  flags?: readonly (string | null)[]
}

interface AnnotationText extends DebugFieldAnnotation {
  /** The fields that the text covers. */
  indices: number[] | null
  /** One label for each of them. */
  labels: string[] | null
}

interface AnnotationError {
  error: string
}

type Shape = Omit<DebugFieldAnnotation, 'label'>

const plainNumber: Shape = { unit: null, scale: 1 }

export const isAnnotationError = (result: object): result is AnnotationError => 'error' in result

function readIndices(list: string): number[] | undefined {
  const indices = new Set<number>()
  for (const item of list.split(',')) {
    const [, first, last = first] = /^\s*(\d+)\s*(?:\.\.\s*(\d+)\s*)?$/.exec(item) ?? []
    if (Number(last) >= 8 || !(Number(first) <= Number(last))) return undefined
    for (let index = Number(first); index <= Number(last); index++) indices.add(index)
  }
  return [...indices]
}

// A map, because the key comes from the file.
const shapeReaders = new Map<string, (value: string) => Shape | undefined>([
  [
    'unit',
    (value) => {
      const [, factor, unit = ''] = /^(-?\d+(?:\.\d+)?)?\s*(.*)$/.exec(value) ?? []
      const scale = Number(factor ?? 1)
      if (scale === 0 || !Number.isFinite(scale)) return undefined
      if (isDebugUnit(unit)) return { unit, scale }
      return unit === '' && factor !== undefined ? { unit: null, scale } : undefined
    },
  ],
  [
    'enum',
    (value) => (/^[a-z_]\w*$/i.test(value) ? { ...plainNumber, enumTag: value } : undefined),
  ],
  [
    'flags',
    (value) => {
      const flags = value.split('|').map((name) => name.trim())
      if (flags.length > 15 || flags.includes('')) return undefined
      return { ...plainNumber, flags: flags.map((name) => (name === '-' ? null : name)) }
    },
  ],
])

/** The labels that a `{a|b|c}` group spells out, one for each index; null without a group. */
function readLabels(label: string, indices: number[] | null): string[] | null | AnnotationError {
  const [group, content = ''] = /\{([^{}]*)\}/.exec(label) ?? []
  if (label.replace(/[^{}]/g, '').length !== (group === undefined ? 0 : 2))
    return { error: `label "${label}" needs exactly one {a|b|c} group or none, with both braces` }
  if (group === undefined) return null

  const alternatives = content.split('|')
  if (alternatives.some((alternative) => alternative.trim() === ''))
    return { error: `"${group}" has an empty alternative` }
  if (alternatives.length !== indices?.length) {
    const covered = indices ? `${indices.length} indices` : 'one implicit index'
    return {
      error: `"${group}" spells out ${alternatives.length} labels, but the annotation covers ${covered}`,
    }
  }
  return alternatives.map((alternative) =>
    label
      .replace(group, () => alternative)
      .replace(/[ \t]+/g, ' ')
      .trim(),
  )
}

/** Reads an annotation with everything that the firmware's sources may write. */
export function parseAnnotationText(text: string): AnnotationText | AnnotationError {
  const [spec = '', indexList] = /^\[index:([\d \t,.]+)\][ \t]*/.exec(text) ?? []
  const indices = indexList === undefined ? null : readIndices(indexList)
  if (indices === undefined) return { error: `index spec "${indexList}" is not 0..7` }

  const rest = text.slice(spec.length)
  const [bracket = '', key, value = ''] = /\[(?:([a-z]+):)?([^[\]]*)\]$/i.exec(rest) ?? []
  const shape = key === undefined ? plainNumber : shapeReaders.get(key)?.(value.trim())
  if (!shape) return { error: `"${bracket}" is not a unit, enum or flags shape` }
  if (key === undefined && value !== '')
    return { error: `bracket "${bracket}" needs a key: unit:, enum: or flags:` }

  const label = (key === undefined ? rest : rest.slice(0, -bracket.length)).trim()
  if (label === '') return { error: 'no label' }
  if (/[[\]]/.test(label))
    return {
      error: `label "${label}" contains a bracket, which delimits the index spec and the shape`,
    }

  const labels = readLabels(label, indices)
  return labels && 'error' in labels ? labels : { indices, labels, label, ...shape }
}

/** Reads the annotation that a log's header carries for one field. */
export function parseDebugFieldAnnotation(text: string): DebugFieldAnnotation | AnnotationError {
  const result = parseAnnotationText(text)
  if (isAnnotationError(result)) return result
  const { indices, labels, ...annotation } = result
  if (indices) return { error: 'a logged annotation must not carry an [index:...] spec' }
  if (labels) return { error: 'a logged annotation must not carry a {a|b|c} group' }
  return annotation
}

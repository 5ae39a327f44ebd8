import { isRecord } from '@/shell/unknown'

/** What the application's own schemas use of JSON Schema. Other keywords only document. */
export interface JsonSchema {
  type?: string
  pattern?: string
  required?: string[]
  properties?: Record<string, JsonSchema>
  items?: JsonSchema
}

const types: Record<string, (value: unknown) => boolean> = {
  string: (value) => typeof value === 'string',
  boolean: (value) => typeof value === 'boolean',
  integer: Number.isInteger,
  array: Array.isArray,
  object: isRecord,
}

/** Whether what was read from a file has the shape that the schema wants. */
export function matchesSchema(value: unknown, schema: JsonSchema): boolean {
  const { type, pattern, required = [], properties = {}, items } = schema
  if (type && !types[type]?.(value)) return false
  if (typeof value === 'string') return !pattern || new RegExp(pattern, 'u').test(value)
  if (Array.isArray(value)) return !items || value.every((item) => matchesSchema(item, items))
  if (!isRecord(value)) return true
  return (
    required.every((key) => Object.hasOwn(value, key)) &&
    Object.entries(properties).every(
      ([key, property]) => !Object.hasOwn(value, key) || matchesSchema(value[key], property),
    )
  )
}

import { isRecord } from '../values'

/** A record with exactly these fields; the optional ones may be missing. */
export function hasExactKeys<Key extends string>(
  value: unknown,
  required: readonly Key[],
  optional: readonly string[] = [],
): value is Record<Key, unknown> & Record<string, unknown> {
  if (!isRecord(value) || !required.every((key) => Object.hasOwn(value, key))) return false
  const keys = Object.keys(value)
  return (
    keys.length === required.length || keys.every((key) => isOneOf(key, required) || isOneOf(key, optional))
  )
}

const isOneOf = (key: string, keys: readonly string[]) => keys.includes(key)

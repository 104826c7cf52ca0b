import { isRecord } from '#shared/values'
import { t } from '../../text/localization'

const MAX_DEPTH = 24
const VALUES = new Set(['number', 'string', 'boolean'])
const UNSAFE = new Set(['__proto__', 'constructor', 'prototype'])

/** Refuses data from outside that could harm whoever rebuilds records from it: too deep, or with names of its own kind. */
export function assertOptionalData(value: unknown, depth = 0): void {
  if (depth > MAX_DEPTH) throw new Error(t('演出包中的可选设置层级过深'))
  if (value === null || VALUES.has(typeof value)) return
  if (Array.isArray(value)) {
    for (const entry of value) assertOptionalData(entry, depth + 1)
    return
  }
  if (!isRecord(value) || ![Object.prototype, null].includes(Object.getPrototypeOf(value))) {
    throw new Error(t('演出包中的可选设置对象无效'))
  }
  for (const [name, member] of Object.entries(value)) {
    if (UNSAFE.has(name)) throw new Error(t('演出包中的可选设置包含不安全字段'))
    assertOptionalData(member, depth + 1)
  }
}

export type Entry = Readonly<Record<string, unknown>>

/**
 * The records of a list by what identifies them. Those that share it with another are left out: nobody could tell
 * which one is meant.
 */
export function distinctEntries(
  list: readonly unknown[],
  identity: (entry: Entry) => unknown,
): Map<unknown, Entry> {
  const entries = new Map<unknown, Entry>()
  const repeated = new Set<unknown>()
  for (const entry of list) {
    if (!isRecord(entry)) continue
    const id = identity(entry)
    if (entries.has(id)) repeated.add(id)
    entries.set(id, entry)
  }
  for (const id of repeated) entries.delete(id)
  return entries
}

/** An extension of the manifest in its first version; a later one is for later releases. */
export function extensionOf(extensions: Entry | undefined, name: string): Entry | undefined {
  const extension = extensions?.[name]
  return isRecord(extension) && extension.version === 1 ? extension : undefined
}

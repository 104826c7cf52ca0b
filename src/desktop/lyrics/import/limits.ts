import { MAX_CATALOG_ENTRIES, MAX_CATALOG_SERIALIZED_BYTES, MAX_CATALOG_TEXT } from '#shared/lyrics/records'

/** Neither a huge folder nor a deep tree may keep the program busy without end. */
export const DEFAULT_LIMITS = Object.freeze({
  /** Folders within each other; what was chosen is level 0. */
  depth: 16,
  /** Entries that one listing or one read looks at; also what a session remembers of its listings. */
  visited: 25000,
  /** Paths of one request, and lyrics files of one read. */
  files: MAX_CATALOG_ENTRIES,
  /** Of all lyrics files that one read loads. */
  bytes: 16 * 1024 * 1024,
  /** Characters of all lines that one read accepts. */
  text: MAX_CATALOG_TEXT,
  /** Bytes of a library that holds just the accepted documents. */
  serialized: MAX_CATALOG_SERIALIZED_BYTES,
  /** Items of one listing. */
  visible: 2000,
  /** Named failures of one read. */
  failures: 50,
})

export type ImportLimits = { readonly [Name in keyof typeof DEFAULT_LIMITS]: number }

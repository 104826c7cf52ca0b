import { isMediaId } from '#shared/identifiers'

const PREFIX = '/media/'

/** The address under which the page plays a stored file. */
export function mediaAddress(id: string): string {
  return PREFIX + id
}

/** The identifier in a stored file's address; null for any other address, such as a file held in memory. */
export function mediaIdOfAddress(address: unknown): string | null {
  if (typeof address !== 'string' || !address.startsWith(PREFIX)) return null
  const id = address.slice(PREFIX.length)
  return isMediaId(id) ? id : null
}

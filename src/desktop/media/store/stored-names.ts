/** A received file that had to stand beside a damaged one of the plain name carries the middle part. */
const STORED_NAME = /^([a-f0-9]{64})(\.sync-[a-f0-9-]{36})?\.[a-z0-9]+$/

/** The identifier in the name of a stored file; null for any other name. */
export function storedFileId(name: unknown): string | null {
  return typeof name === 'string' ? (STORED_NAME.exec(name)?.[1] ?? null) : null
}

export const isReceivedBesides = (name: string): boolean => STORED_NAME.exec(name)?.[2] !== undefined

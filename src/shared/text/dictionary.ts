import pairs from './locale-en.json'

/** Chinese source text to English, in the order of the file: of two keys with the same English, the last one wins on the way back. */
export const english: ReadonlyMap<string, string> = new Map(Object.entries(pairs))

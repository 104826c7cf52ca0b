/**
 * How requests, answers and events travel as one text: a first line of words that name them, then JSON.
 * A long argument is thus turned into text once and never again on its way.
 */
export function pack(words: readonly (string | number)[], value: unknown): string {
  return `${words.join(' ')}\n${value === undefined ? '' : JSON.stringify(value)}`
}

export function unpack(text: string): { words: string[]; value: unknown } {
  const end = text.indexOf('\n')
  const json = text.slice(end + 1)
  return { words: text.slice(0, end).split(' '), value: json === '' ? undefined : JSON.parse(json) }
}

/** Arguments left out at the end stay left out, instead of becoming null as everywhere in JSON. */
export function packArguments(words: readonly (string | number)[], args: readonly unknown[]): string {
  return pack(words, args.slice(0, args.findLastIndex((value) => value !== undefined) + 1))
}

/** Announces the one worker that may carry long messages of a document, by a word that its address ends with. */
export const CARRIER = 'host:carrier'

/** The channel on which the window host itself answers for the paths of files. */
export const FILE_PATHS = 'host:file-paths'

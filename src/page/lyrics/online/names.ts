/** How names of songs are compared with each other. */

/** What is left of a name when case, blanks and signs don't count. */
export const normalized = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\p{P}\p{S}]+/gu, '')

const UNINFORMATIVE = /^(?:track|audio|untitled|unknown|曲目|音轨|未知|未命名)\s*\d*$/iu

export const meaningfulTitle = (title: string): boolean => /\p{L}/u.test(title) && !UNINFORMATIVE.test(title)

const RECORDING_KINDS =
  /live|remix|karaoke|instrumental|acoustic|cover|nightcore|sped\s*up|slowed|伴奏|纯音乐|现场|翻唱|改编|降调|升调|加速|慢速|剪辑|串烧|混音|不插电|DJ/gi

/** Which recording a title speaks of; empty for the plain one. */
export const recordingVersion = (title: string): string =>
  (title.normalize('NFKC').toLowerCase().match(RECORDING_KINDS) ?? []).sort().join('/')

export const metadataKey = (title: string, artist: string): string =>
  JSON.stringify([normalized(title), normalized(artist)])

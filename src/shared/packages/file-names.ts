/** What some system refuses in the name of a file, all systems taken together. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
export const REFUSED_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g

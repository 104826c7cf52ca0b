/** What a lyric display needs to know of lyrics. Phones load it as a script of its own. */
export { normalizeLyrics } from './document'
export { lyricDisplayPosition, lyricLineIndex, lyricWordIndex, normalizeLyricTrimMs } from './position'

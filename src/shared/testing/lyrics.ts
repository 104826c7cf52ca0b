import type { LyricsDocument } from '../lyrics/records'

/** A document whose lines follow each other every 10 s, the first at 10 s. */
export function lyrics(
  id: string,
  patch: Partial<LyricsDocument> = {},
  texts: readonly string[] = ['First', 'Second'],
): LyricsDocument {
  return {
    version: 1,
    id,
    fileName: `${id}.lrc`,
    offsetMs: 0,
    lines: texts.map((text, at) => ({ time: (at + 1) * 10, text })),
    ...patch,
  }
}

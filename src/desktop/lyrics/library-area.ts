import {
  LYRICS_CATALOG_BASE_BYTES,
  LYRICS_CATALOG_FULL,
  normalizeLyricsCatalog,
} from '#shared/lyrics/catalog'
import { type LyricsDocument, MAX_CATALOG_SERIALIZED_BYTES } from '#shared/lyrics/records'
import { isRecord } from '#shared/values'
import type { DesktopContext } from '../context'
import type { SettingsArea } from '../settings/areas'
import { inPieces } from '../storage/in-pieces'
import { t } from '../text/localization'

function* textsOf(entries: readonly LyricsDocument[]): Generator<string> {
  let bytes = LYRICS_CATALOG_BASE_BYTES
  for (const entry of entries) {
    const text = JSON.stringify(entry)
    bytes += Buffer.byteLength(text) + 1
    if (bytes > MAX_CATALOG_SERIALIZED_BYTES + 1) throw new Error(LYRICS_CATALOG_FULL)
    yield text
  }
}

/**
 * The operator's lyrics library. A file that can't be used is refused and stays as it is: a backup in its place
 * would lose the last import without a word, and what the cards have doesn't hang on it.
 */
export function lyricsArea({ log }: Pick<DesktopContext, 'log'>): SettingsArea {
  return {
    key: 'lyrics',
    async read(storage, file) {
      const stored = await storage.readJson(file, isRecord, { backup: false })
      if (stored.state === 'valid') return stored.value
      if (stored.state === 'missing') return null
      const failure = t('歌词库读取失败，原文件已保留，请重试')
      for (const { path, cause } of stored.copies) log(`${failure} ${path}`, cause)
      throw new Error(failure)
    },
    serialise(value) {
      const { enabled, entries } = normalizeLyricsCatalog(value, { measured: true })
      return inPieces(`{"version":1,"enabled":${enabled},"entries":[`, textsOf(entries), ']}')
    },
  }
}

import { normalizeLyricsCatalog } from '#shared/lyrics/catalog'
import { MAX_CATALOG_SERIALIZED_BYTES } from '#shared/lyrics/records'
import { isRecord } from '#shared/values'
import type { DesktopContext } from '../context'
import type { SettingsArea } from '../settings/areas'
import { t } from '../text/localization'

/**
 * The operator's lyrics library. A file that can't be used is refused and stays as it is: a backup in its place
 * would lose the last import without a word, and what the cards have doesn't hang on it.
 */
export function lyricsArea({ log }: Pick<DesktopContext, 'log'>): SettingsArea {
  return {
    key: 'lyrics',
    maxBytes: MAX_CATALOG_SERIALIZED_BYTES,
    async read(storage, file) {
      const stored = await storage.readJson(file, isRecord, { backup: false })
      if (stored.state === 'valid') return stored.value
      if (stored.state === 'missing') return null
      const failure = t('歌词库读取失败，原文件已保留，请重试')
      for (const { path, cause } of stored.copies) log(`${failure} ${path}`, cause)
      throw new Error(failure)
    },
    normaliseWrite: (value) => normalizeLyricsCatalog(value, { measured: true }),
  }
}

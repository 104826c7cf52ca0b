import { randomUUID } from 'node:crypto'
import { clearedLoudness } from '#shared/effects/loudness-fields'
import { normalizeProjectLyrics } from '#shared/lyrics/card-lyrics'
import { hasRenderedLoudness, isMeasured } from '#shared/media/compatibility'
import type { ImportedMedia } from '#shared/media/records'
import { normalizeProjectMarkerLinks } from '#shared/show/markers/marker-links'
import { withNewIdentifiers } from '#shared/show/places/new-identifiers'
import { type AudioTrack, type Category, isAudioTrack, type Project } from '#shared/show/records'
import { repairFields } from '#shared/show/saved/card-rules'
import { normalizeCueProject } from '#shared/show/shows'
import { patched } from '#shared/values'
import { t } from '../../text/localization'

/** The files of a package as they lie in the store now, by the identifiers that the package has for them. */
export type MediaMap = ReadonlyMap<string, ImportedMedia>

/** A show of a package as a new show of this library. Its categories and cards keep their order. */
export function remapImportedProject(given: Project, media: MediaMap): Project {
  const project = inCategories(
    normalizeProjectMarkerLinks(normalizeProjectLyrics(normalizeCueProject(given))),
  )
  const { tracks, ...show } = withNewIdentifiers(project, (prefix) => `${prefix}-${randomUUID()}`)
  return repairFields({
    ...show,
    name: t('{0}（导入）', [project.name.trim() || t('我的演出')]),
    tracks: tracks.map((card) => (isAudioTrack(card) ? connected(card, media) : card)),
  })
}

/** Cards of a category that is missing go into the first. */
function inCategories({ categories: given, tracks, ...show }: Project): Project {
  const isNeeded = given.length === 0 && tracks.some(({ categoryId }) => categoryId !== '')
  const categories = isNeeded ? [uncategorized()] : given
  const known = new Set(['', ...categories.map(({ id }) => id)])
  const placed = tracks.map((card) =>
    known.has(card.categoryId) ? card : { ...card, categoryId: categories[0]?.id ?? '' },
  )
  return { ...show, categories, tracks: placed }
}

const uncategorized = (): Category => ({
  id: `category-${randomUUID()}`,
  name: t('未分类'),
  color: '#11a99a',
})

/** The card with its files in the store of this computer. */
function connected(card: AudioTrack, media: MediaMap): AudioTrack {
  const file = media.get(card.mediaId ?? '')
  if (!file) {
    const label = card.note || card.title || card.fileName || t('未知音乐')
    throw new Error(t('音乐“{0}”未包含在演出包中', [label]))
  }
  const original = media.get(card.originalMediaId ?? '')
  // A gain only fits the sound on which it was measured.
  const keepsLoudness =
    file.id === card.mediaId &&
    (isMeasured(card) || (hasRenderedLoudness(card) && card.originalMediaId !== undefined))
  return patched<AudioTrack>(card, {
    ...(!keepsLoudness && clearedLoudness),
    mediaId: file.id,
    src: file.url,
    originalMediaId: original?.id,
    originalSrc: original?.url,
    // Stored music has its levels here, and the check brings them: they would be most of the answer.
    waveform: undefined,
    waveformDetail: undefined,
    monitorOutput: undefined,
    status: 'ready',
    error: undefined,
  })
}

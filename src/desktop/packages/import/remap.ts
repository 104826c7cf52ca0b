import { randomUUID } from 'node:crypto'
import { clearedLoudness } from '#shared/effects/loudness-fields'
import { normalizeProjectLyrics } from '#shared/lyrics/card-lyrics'
import { hasRenderedLoudness } from '#shared/media/compatibility'
import type { ImportedMedia } from '#shared/media/records'
import { normalizeProjectMarkerLinks, remapMarkerLinks } from '#shared/show/markers/marker-links'
import {
  type AudioTrack,
  type Category,
  isAudioTrack,
  type Project,
  type ShowView,
  type Track,
} from '#shared/show/records'
import { repairFields } from '#shared/show/saved/card-rules'
import { normalizeCueProject } from '#shared/show/shows'
import { patched } from '#shared/values'
import { t } from '../../text/localization'

/** The files of a package as they lie in the store now, by the identifiers that the package has for them. */
export type MediaMap = ReadonlyMap<string, ImportedMedia>

type Ids = ReadonlyMap<string, string>

const newIds = (records: readonly { readonly id: string }[], prefix: string): Ids =>
  new Map(records.map(({ id }) => [id, `${prefix}-${randomUUID()}`]))

/** A show of a package as a new show of this library. Its categories and cards keep their order. */
export function remapImportedProject(given: Project, media: MediaMap): Project {
  const project = normalizeProjectMarkerLinks(normalizeProjectLyrics(normalizeCueProject(given)))
  const cardIds = newIds(project.tracks, 'track')
  const categoryIds = newIds(project.categories, 'category')
  const categories = project.categories.map((category) => ({
    ...category,
    id: categoryIds.get(category.id)!,
  }))
  if (categories.length === 0 && project.tracks.some(({ categoryId }) => categoryId !== '')) {
    categories.push(uncategorized())
  }
  const place = (id: string) => (id === '' ? '' : (categoryIds.get(id) ?? categories[0]?.id ?? ''))
  const tracks = project.tracks.map((card): Track => {
    const moved = { ...card, id: cardIds.get(card.id)!, categoryId: place(card.categoryId) }
    return isAudioTrack(moved) ? connected(moved, media, categoryIds) : moved
  })
  return repairFields({
    ...project,
    ...remapSequence(project, cardIds, categoryIds),
    id: `project-${randomUUID()}`,
    name: t('{0}（导入）', [project.name.trim() || t('我的演出')]),
    categories,
    tracks: remapMarkerLinks(tracks, cardIds),
  })
}

const uncategorized = (): Category => ({
  id: `category-${randomUUID()}`,
  name: t('未分类'),
  color: '#11a99a',
})

/** The card with its files in the store of this computer. */
function connected(card: AudioTrack, media: MediaMap, categoryIds: Ids): AudioTrack {
  const file = media.get(card.mediaId ?? '')
  if (!file) {
    const label = card.note || card.title || card.fileName || t('未知音乐')
    throw new Error(t('音乐“{0}”未包含在演出包中', [label]))
  }
  const original = media.get(card.originalMediaId ?? '')
  // A gain only fits the sound on which it was measured.
  const keepsLoudness =
    file.id === card.mediaId &&
    (card.loudnessMeasurementMediaId === card.mediaId ||
      (hasRenderedLoudness(card) && card.originalMediaId !== undefined))
  return patched<AudioTrack>(card, {
    ...(!keepsLoudness && clearedLoudness),
    mediaId: file.id,
    src: file.url,
    originalMediaId: original?.id,
    originalSrc: original?.url,
    standbyCategoryId: categoryIds.get(card.standbyCategoryId ?? ''),
    // Stored music has its levels here, and the check brings them: they would be most of the answer.
    waveform: undefined,
    waveformDetail: undefined,
    monitorOutput: undefined,
    status: 'ready',
    error: undefined,
  })
}

function remapSequence(project: Project, cardIds: Ids, categoryIds: Ids): Partial<Project> {
  const { sequentialCategoryId: primary, sequentialTrackIds, sequentialScopes } = project
  const cards = (ids: readonly string[]) => ids.flatMap((id) => cardIds.get(id) ?? [])
  const view = (id: ShowView) => (id === null ? null : categoryIds.get(id))
  return {
    ...(primary !== undefined && { sequentialCategoryId: view(primary) ?? null }),
    ...(sequentialTrackIds && { sequentialTrackIds: cards(sequentialTrackIds) }),
    ...(sequentialScopes && {
      sequentialScopes: sequentialScopes.flatMap(({ categoryId, trackIds }) => {
        const scope = view(categoryId)
        return scope === undefined
          ? []
          : [{ categoryId: scope, ...(trackIds && { trackIds: cards(trackIds) }) }]
      }),
    }),
  }
}

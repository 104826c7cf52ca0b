import { normalizeNoteTrack } from '#shared/show/cards'
import { normalizeWaveformMarkers } from '#shared/show/markers/markers'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { normalizeCueProject } from '#shared/show/shows'
import { patched } from '#shared/values'
import { t } from '../../text/localization'

const CATEGORY_COLOR = '#11a99a'

const textOf = (value: unknown): string => (value === undefined || value === null ? '' : String(value))

/** A show as it leaves this computer: sound, complete, and without what only means something here. */
export function projectForExport(given: Project): Project {
  const project = normalizeCueProject(given)
  const { sequentialCategoryId, sequentialTrackIds, sequentialScopes } = project
  return {
    id: textOf(project.id),
    name: textOf(project.name) || t('我的演出'),
    sequential: Boolean(project.sequential),
    ...('sequentialCategoryId' in project && { sequentialCategoryId }),
    ...(Array.isArray(sequentialTrackIds) && { sequentialTrackIds }),
    ...(Array.isArray(sequentialScopes) && sequentialScopes.length > 0 && { sequentialScopes }),
    sortMode: project.sortMode ?? 'manual',
    categories: project.categories.map(({ id, name, color, isStandby }) => ({
      id: textOf(id),
      name: textOf(name) || t('未分类'),
      color: textOf(color) || CATEGORY_COLOR,
      ...(isStandby !== undefined && { isStandby }),
    })),
    tracks: project.tracks.map(cardForExport),
  }
}

function cardForExport(card: Track): Track {
  if (!isAudioTrack(card)) return normalizeNoteTrack(card)
  const { waveformMarkers: markers } = card
  return patched<AudioTrack>(card, {
    status: 'ready',
    src: undefined,
    originalSrc: undefined,
    error: undefined,
    monitorOutput: undefined,
    // A check can shorten a card, and leaves its markers behind the new end.
    ...(markers && { waveformMarkers: normalizeWaveformMarkers(markers, card.duration) }),
  })
}

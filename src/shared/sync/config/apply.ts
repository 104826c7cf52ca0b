import { normalizeProjectMarkerLinks } from '../../show/markers/marker-links'
import {
  type AudioTrack,
  type Category,
  isAudioTrack,
  type Project,
  type SequentialScope,
  type TextTrack,
  type Track,
} from '../../show/records'
import { patched, unlessSame } from '../../values'
import type { SyncScope } from '../scope'
import { AUDIO_FIELDS } from './audio-fields'
import { invalidConfig, validConfig } from './config'
import { type FollowerShow, takeFields } from './fields'
import type { SyncAudioCard, SyncConfig, SyncTextCard } from './records'
import { TEXT_FIELDS } from './text-fields'

const EMPTY_TEXT_CARD = {
  fileName: '',
  format: '',
  duration: 0,
  status: 'ready',
  loop: false,
  solo: false,
  fadeIn: 0,
  fadeOut: 0,
  cueIn: 0,
  cueOut: 0,
  noteContentVersion: 1,
} as const

/** Makes identifiers for what the host has and this show lacks. */
function identifiers({ id, tracks, categories }: Project) {
  const used = new Set([...tracks, ...categories].map((one) => one.id))
  return (kind: 'text' | 'category', at: number): string => {
    const base = `${id}:sync-${kind}:${at}`
    let free = base
    for (let count = 1; used.has(free); count++) free = `${base}:${count}`
    used.add(free)
    return free
  }
}

function textCard(item: SyncTextCard, own: Track | undefined, id: string, show: FollowerShow): TextTrack {
  const base = { ...EMPTY_TEXT_CARD, id } as TextTrack
  const next = { ...base, ...takeFields(TEXT_FIELDS, item, base, show) } as TextTrack
  const isSameNote =
    own?.kind === 'note' &&
    next.kind === 'note' &&
    own.categoryId === next.categoryId &&
    own.noteText === next.noteText
  const sends = isSameNote ? own.stageAssistantAutoSend : undefined
  const card = sends === undefined ? next : ({ ...next, stageAssistantAutoSend: sends } as TextTrack)
  // The very card while nothing changes: nobody draws it again.
  const isSame = own?.kind === card.kind && sameFields(own as TextTrack, card)
  return isSame ? (own as TextTrack) : card
}

const sameFields = (one: object, other: object) => {
  const [a, b] = [one, other].map((card) =>
    Object.entries(card)
      .filter(([, value]) => value !== undefined)
      .sort(([x], [y]) => (x < y ? -1 : 1)),
  )
  return JSON.stringify(a) === JSON.stringify(b)
}

/**
 * The show with the settings of its host. Files, identifiers, waveforms and marks of this computer stay. Fails when the
 * settings don't fit, and then nothing of them is used.
 */
export function applySyncConfig({ project, tracks }: SyncScope, config: SyncConfig): Project {
  const music = tracks.filter(isAudioTrack)
  if (!validConfig(config, music)) throw invalidConfig()
  const newId = identifiers(project)
  const texts = tracks.slice(music.length)
  const categories = config.categories.map(({ name, color, isStandby }, at): Category => {
    const own = project.categories[at] ?? { id: newId('category', at), name, color }
    return patched<Category>(own, { name, color, isStandby: isStandby || undefined })
  })
  const show: FollowerShow = { categories, music }
  const cards = config.tracks.map((item, place): Track => {
    const own = music[place]
    if (own) {
      const fields = takeFields(AUDIO_FIELDS, item as SyncAudioCard, own, show)
      // No kind means music.
      return patched<AudioTrack>(own, own.kind ? fields : { ...fields, kind: undefined })
    }
    const at = place - music.length
    return textCard(item as SyncTextCard, texts[at], texts[at]?.id ?? newId('text', at), show)
  })
  const ordered = cards
    .map((card, place) => ({ card, order: config.tracks[place]!.order }))
    .sort((a, b) => a.order - b.order)
    .map(({ card }) => card)
  return normalizeProjectMarkerLinks(
    patched<Project>(project, {
      name: config.name,
      sortMode: config.sortMode,
      categories: unlessSame(project.categories, categories),
      tracks: unlessSame(project.tracks, ordered),
      ...sequences(project, config, show),
    }),
  )
}

function sequences(
  project: Project,
  config: SyncConfig,
  { categories, music }: FollowerShow,
): Partial<Project> {
  const ids = (places: readonly number[]) => places.map((place) => music[place]!.id)
  const scopes = (config.sequenceScopes ?? []).flatMap(({ category, tracks }): SequentialScope[] => {
    if (tracks?.length === 0) return []
    const categoryId = category === null ? null : categories[category]!.id
    return [tracks ? { categoryId, trackIds: ids(tracks) } : { categoryId }]
  })
  const isSame = JSON.stringify(scopes) === JSON.stringify(project.sequentialScopes ?? [])
  const patch: { -readonly [Name in keyof Project]?: Project[Name] } = {}
  if (!isSame) patch.sequentialScopes = scopes
  const { showData } = config
  if (showData) {
    const list = showData.sequentialTracks
    const subset = list?.length ? ids(list) : undefined
    const before = project.sequentialTrackIds
    patch.sequentialTrackIds = subset && before ? unlessSame(before, subset) : subset
    if (list?.length === 0) patch.sequential = false
  }
  const view = project.sequentialCategoryId
  if (view && !categories.some(({ id }) => id === view)) patch.sequentialCategoryId = null
  return patch
}

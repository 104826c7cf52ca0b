/*
 * Decides whether an untyped value that has arrived can be used as settings for a show.
 * `validConfig` goes from the outside in: keys and top values, categories, phrases and show data,
 * then the cards, and the sequence scopes last. That order matters, since the field rules of a
 * card look into the lists around it and the scopes look into the cards. The first misfit refuses
 * the whole, and nothing is repaired on the way.
 */
import { validateCueQuickPhrasePatch } from '../../editing/quick-phrases'
import { SORT_MODES, type Track } from '../../show/records'
import { isRecord } from '../../values'
import { MAX_SYNC_CARDS, MAX_SYNC_CATEGORIES } from '../content'
import { hasExactKeys } from '../exact-keys'
import { AUDIO_FIELDS } from './audio-fields'
import { acceptFields } from './fields'
import type { SyncCard, SyncConfig } from './records'
import { colorToken } from './rules'
import { TEXT_FIELDS } from './text-fields'

export const invalidConfig = () => new Error('同步配置无效，请重新匹配相同音乐素材。')

const isName = (value: unknown) => typeof value === 'string' && value.length <= 4096

const validCategory = (value: unknown): boolean =>
  hasExactKeys(value, ['name', 'color', 'isStandby']) &&
  isName(value.name) &&
  colorToken(value.color) &&
  typeof value.isStandby === 'boolean'

/** Places of music, each once. */
const validPlaces = (value: unknown, count: number): value is number[] =>
  Array.isArray(value) &&
  value.length <= count &&
  value.every((place) => Number.isInteger(place) && place >= 0 && place < count) &&
  new Set(value).size === value.length

/**
 * At most one scope for each category and one for all music, hence the limit of one more than
 * there are categories.
 */
function validScopes(scopes: unknown, { categories, tracks }: SyncConfig, music: number): boolean {
  if (!Array.isArray(scopes) || scopes.length > categories.length + 1) return false
  const seen = new Set<unknown>()
  return (scopes as unknown[]).every((scope) => {
    if (!hasExactKeys(scope, ['category', 'tracks'])) return false
    const { category, tracks: places } = scope
    if (seen.has(category) || (category !== null && !categories[Number(category)])) return false
    seen.add(category)
    if (places === null) return true
    // A scope of category 2 may name only music that is in category 2; the scope of all music
    // takes any place.
    return (
      validPlaces(places, music) &&
      places.every((place) => category === null || tracks[place]?.category === category)
    )
  })
}

function validPhrases(value: unknown): boolean {
  if (!hasExactKeys(value, ['version', 'phrases']) || value.version !== 1) return false
  // The editor's own check may return a cleaned state. Phrases count as valid only if they come
  // out as they were sent, so each one is compared with the phrase at the same place.
  const cleaned = validateCueQuickPhrasePatch({ phrases: value.phrases })
  if (!cleaned.ok) return false
  return cleaned.state.phrases.every((phrase, at) => {
    const sent = (value.phrases as unknown[])[at]
    return (
      hasExactKeys(sent, ['id', 'text', 'kind']) &&
      sent.id === phrase.id &&
      sent.text === phrase.text &&
      sent.kind === phrase.kind
    )
  })
}

/**
 * These keys must be there, those of `MORE` may be; a key in neither list refuses the settings.
 */
const TOP = ['version', 'name', 'sortMode', 'categories', 'tracks'] as const
const MORE = ['sequenceScopes', 'cueQuickPhrases', 'showData']

/**
 * Whether settings fit a show with this music, which is given in scope order. `sound` holds cards that were judged
 * before, under the same categories and for the same files.
 */
export function validConfig(
  value: unknown,
  music: readonly Track[],
  sound = new WeakSet<SyncCard>(),
): value is SyncConfig {
  if (!hasExactKeys(value, TOP, MORE)) return false
  const config = value as SyncConfig
  const { version, name, sortMode, categories, tracks, showData } = config
  if (version !== 1 || !isName(name) || !SORT_MODES.includes(sortMode)) return false
  if (!Array.isArray(categories) || categories.length > MAX_SYNC_CATEGORIES) return false
  // Categories are judged before the cards, whose field rules receive the whole config.
  if (!Array.isArray(tracks) || tracks.length > MAX_SYNC_CARDS || !categories.every(validCategory))
    return false
  if (config.cueQuickPhrases !== undefined && !validPhrases(config.cueQuickPhrases)) return false
  if (showData !== undefined) {
    if (!hasExactKeys(showData, ['version', 'sequentialTracks']) || showData.version !== 1) return false
    // Null stands for the whole view and needs no check of places.
    const places = showData.sequentialTracks
    if (places !== null && !validPlaces(places, music.length)) return false
  }

  const orders = new Set<number>()
  let lastText = -1
  // Relies on being called in list order, since it fills `orders` and moves `lastText` along.
  const validCard = (card: SyncCard, place: number): boolean => {
    if (!isRecord(card)) return false
    const isMusic = place < music.length
    // Only the field rules are skipped for a known card. Its order is checked again below, because
    // that depends on the other cards of these settings.
    if (!sound.has(card)) {
      const received = { config, card, duration: music[place]?.duration ?? 0, place }
      if (!acceptFields(isMusic ? AUDIO_FIELDS : TEXT_FIELDS, received)) return false
      sound.add(card)
    }
    // The field rule keeps orders between 0 and one less than the number of cards. Without
    // duplicates they fill the list with no gap, as 2, 0, 1 do for three cards.
    if (orders.has(card.order)) return false
    orders.add(card.order)
    if (isMusic) return true
    // Music may have its orders in any sequence, but those of text cards must rise: 1 then 3
    // passes, 3 then 1 doesn't.
    const isNext = card.order > lastText
    lastText = card.order
    return isNext
  }
  // Fewer cards than music would leave a song without settings; cards beyond the music are judged
  // as text cards.
  return (
    tracks.length >= music.length &&
    tracks.every(validCard) &&
    (config.sequenceScopes === undefined || validScopes(config.sequenceScopes, config, music.length))
  )
}

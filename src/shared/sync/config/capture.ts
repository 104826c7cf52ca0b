import type { Phrase } from '../../editing/quick-phrases'
import { isAudioTrack, type Project, type Track } from '../../show/records'
import type { SettingsRequirements } from '../capabilities'
import { MAX_SYNC_CARDS, MAX_SYNC_CATEGORIES } from '../content'
import type { SyncScope } from '../scope'
import { AUDIO_FIELDS, hiddenAudioFields } from './audio-fields'
import { invalidConfig, validConfig } from './config'
import { type HostShow, readFields } from './fields'
import type { SyncCard, SyncConfig, SyncSequenceScope, SyncShowData } from './records'
import { TEXT_FIELDS } from './text-fields'

const sameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, at) => item === other[at])

/** A show as its cards see it. While it stays the same, a card that hasn't changed is read only once. */
class Surroundings implements HostShow {
  readonly places: ReadonlyMap<string, number>
  readonly extensions: SettingsRequirements
  readonly sound = new WeakSet<SyncCard>()
  readonly #seen: readonly unknown[]
  readonly #orders: ReadonlyMap<string, number>
  readonly #categories: ReadonlyMap<string, number>
  readonly #rooms: readonly string[]
  readonly #hidden: ReturnType<typeof hiddenAudioFields>
  readonly #items = new WeakMap<Track, SyncCard>()

  constructor({ project, tracks }: SyncScope, extensions: SettingsRequirements, seen: readonly unknown[]) {
    this.extensions = extensions
    this.#seen = seen
    this.#hidden = hiddenAudioFields(extensions)
    this.places = new Map(tracks.filter(isAudioTrack).map(({ id }, place) => [id, place]))
    this.#orders = new Map(project.tracks.map(({ id }, order) => [id, order]))
    this.#categories = new Map(project.categories.map(({ id }, at) => [id, at]))
    this.#rooms = project.categories.filter(({ isStandby }) => isStandby === true).map(({ id }) => id)
    const isUnique =
      this.#orders.size === tracks.length && this.#categories.size === project.categories.length
    const isSmall = tracks.length <= MAX_SYNC_CARDS && project.categories.length <= MAX_SYNC_CATEGORIES
    if (!isUnique || !isSmall) throw invalidConfig()
  }

  /** What a card's settings hang on beside the card. */
  static view({ project, tracks }: SyncScope, extensions: SettingsRequirements): readonly unknown[] {
    const categories = project.categories.flatMap(({ id, isStandby }) => [id, isStandby === true])
    const order = project.tracks.map(({ id }) => id)
    const places = tracks.map(({ id }) => id)
    return [JSON.stringify(extensions), categories.length, ...categories, ...order, ...places]
  }

  is(seen: readonly unknown[]): boolean {
    return sameList(this.#seen, seen)
  }

  categoryAt(id: string): number {
    return this.#categories.get(id) ?? -1
  }

  orderOf(id: string): number {
    return this.#orders.get(id)!
  }

  standbyOf(card: Track): number | undefined {
    const { standbyCategoryId, jumpToStandby } = card
    const only = jumpToStandby && this.#rooms.length === 1 ? this.#rooms[0] : undefined
    const room = standbyCategoryId ?? only
    if (!room || !this.#rooms.includes(room)) return undefined
    // Older players know of one room only.
    const isKnown = this.extensions.requiresStandbyTargets || room === this.#rooms[0]
    return isKnown ? this.categoryAt(room) : undefined
  }

  item(card: Track): SyncCard {
    let item = this.#items.get(card)
    if (!item) {
      item = isAudioTrack(card)
        ? readFields(AUDIO_FIELDS, card, this, this.#hidden)
        : readFields(TEXT_FIELDS, card, this)
      this.#items.set(card, item)
    }
    return item
  }
}

function places(ids: readonly string[] | undefined, host: Surroundings, accepts: (id: string) => boolean) {
  const found = (ids ?? []).filter(accepts).flatMap((id) => host.places.get(id) ?? [])
  return [...new Set(found)]
}

const isIn = (project: Project) => {
  const categories = new Map(project.tracks.map(({ id, categoryId }) => [id, categoryId]))
  return (view: string | null | undefined) => (id: string) => !view || categories.get(id) === view
}

function showDataOf(project: Project, host: Surroundings): SyncShowData {
  const { sequentialTrackIds: ids, sequentialCategoryId } = project
  const sequentialTracks = ids ? places(ids, host, isIn(project)(sequentialCategoryId)) : null
  return { version: 1, sequentialTracks }
}

function sequenceScopesOf(project: Project, host: Surroundings): SyncSequenceScope[] {
  const within = isIn(project)
  return (project.sequentialScopes ?? []).flatMap(({ categoryId, trackIds }) => {
    const category = categoryId === null ? null : host.categoryAt(categoryId)
    const tracks = trackIds ? places(trackIds, host, within(categoryId)) : null
    return category === -1 || tracks?.length === 0 ? [] : [{ category, tracks }]
  })
}

/** Reads the settings of a show again and again. Each time costs what has changed since. */
export class SettingsReader {
  #host: Surroundings | null = null
  #last: { scope: SyncScope; phrases: readonly Phrase[] | null; config: SyncConfig } | null = null

  /** Fails for a show that is beyond what followers can take over. */
  captureSyncConfig(
    scope: SyncScope,
    extensions: SettingsRequirements,
    phrases: readonly Phrase[] | null = null,
  ): SyncConfig {
    const seen = Surroundings.view(scope, extensions)
    const isSame = this.#host?.is(seen) === true
    const last = this.#last
    if (isSame && last?.scope.project === scope.project && last.phrases === phrases) return last.config
    const host = isSame ? this.#host! : new Surroundings(scope, extensions, seen)
    const { project } = scope
    const [legacyRoom] = project.categories.filter(({ isStandby }) => isStandby)
    const config: SyncConfig = {
      version: 1,
      name: project.name,
      sortMode: project.sortMode ?? 'manual',
      categories: project.categories.map((category) => ({
        name: category.name,
        color: category.color || '#11a99a',
        isStandby:
          category.isStandby === true && (extensions.requiresStandbyTargets || category === legacyRoom),
      })),
      tracks: scope.tracks.map((card) => host.item(card)),
      ...(extensions.requiresSequenceMemory && { sequenceScopes: sequenceScopesOf(project, host) }),
      ...(phrases && { cueQuickPhrases: { version: 1, phrases } }),
      ...(extensions.requiresCueData && { showData: showDataOf(project, host) }),
    }
    const music = scope.tracks.filter(isAudioTrack)
    if (!music.every(({ mediaId }) => mediaId) || !validConfig(config, music, host.sound))
      throw invalidConfig()
    this.#host = host
    this.#last = { scope, phrases, config }
    return config
  }
}

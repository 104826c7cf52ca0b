import { createHash } from 'node:crypto'
import { listOf, MAX_ID } from '#shared/remote/fields'
import type { RemoteAction, RemoteActionType } from '#shared/remote/records'
import { MAX_ENTRIES, MAX_SHOWS } from '#shared/remote/state'
import { MAX_TEXT_CUES } from '#shared/remote/text-cues'
import { isRecord } from '#shared/values'

type Kind = 'project' | 'category' | 'track'

const PREFIX = 'remote-id-'
const MAX_ALIASES = 24_000

/** What means a card or the show that was open when it was sent. */
const BOUND_TO_SHOW: ReadonlySet<RemoteActionType> = new Set([
  'play',
  'select',
  'next',
  'previous',
  'clearPlayed',
  'editTextCue',
])

/**
 * Identifiers of imported shows can have any length. Where one is too long for phones, or could be mistaken for a
 * replacement, they get a replacement, which is led back to the library's own in their commands.
 */
export class ProRemoteIdentifiers {
  #projectId = ''
  /** Raised with each change of the active show. */
  #scopeRevision = 0
  #projects = new Map<string, string>()
  #tracks = new Map<string, string>()
  #textCues = new Map<string, string>()
  readonly #aliases = new Map<string, string>()

  /** The active show, as the library names it. */
  get projectId(): string {
    return this.#projectId
  }

  alias(kind: Kind, id: unknown, scope = ''): string {
    const own = typeof id === 'string' ? id : ''
    if (own.length <= MAX_ID && !own.startsWith(PREFIX)) return own
    const key = JSON.stringify([kind, scope, own])
    const known = this.#aliases.get(key)
    if (known) return known
    const alias = PREFIX + createHash('sha256').update(key).digest('base64url')
    if (this.#aliases.size >= MAX_ALIASES) this.#aliases.delete(this.#aliases.keys().next().value!)
    this.#aliases.set(key, alias)
    return alias
  }

  /** The published state with the identifiers that phones see. Lists that it leaves out keep theirs. */
  state(published: Record<string, unknown>): Record<string, unknown> {
    const show = typeof published.projectId === 'string' ? published.projectId : ''
    const changed = show !== this.#projectId
    if (changed) this.#scopeRevision += 1
    this.#projectId = show
    if (changed || published.textCues !== undefined) this.#textCues = new Map()

    const register = (kind: Kind, scope: string, known?: Map<string, string>) => (entry: unknown) => {
      if (!isRecord(entry)) return entry
      const id = this.alias(kind, entry.id, scope)
      // A command may name the empty show: nothing is open then.
      if (known && (id !== '' || kind === 'project')) known.set(id, String(entry.id ?? ''))
      return { ...entry, id }
    }
    const track = (id: unknown) => this.alias('track', id, show)
    const projectId = this.alias('project', show)
    const state: Record<string, unknown> = {
      ...published,
      projectId,
      selectedTrackId: track(published.selectedTrackId),
      playingTrackId: track(published.playingTrackId),
    }
    if (published.tracks !== undefined) {
      this.#projects = new Map()
      this.#tracks = new Map()
      state.projects = listOf(published.projects, MAX_SHOWS).map(register('project', '', this.#projects))
      state.categories = listOf(published.categories, MAX_ENTRIES).map(register('category', show))
      state.tracks = listOf(published.tracks, MAX_ENTRIES)
        .map(register('track', show, this.#tracks))
        .map((entry) =>
          isRecord(entry) ? { ...entry, categoryId: this.alias('category', entry.categoryId, show) } : entry,
        )
    }
    this.#projects.set(projectId, show)
    if (published.textCues !== undefined) {
      const cues = listOf(published.textCues, MAX_TEXT_CUES)
      state.textCues = cues.map(register('track', show, this.#textCues))
    }
    const assistant = published.stageAssistant
    if (isRecord(assistant) && isRecord(assistant.cue)) {
      const { cue, cues } = assistant.cue
      const named = register('track', show)
      const delivery = { ...assistant.cue, cue: named(cue), cues: listOf(cues, MAX_TEXT_CUES).map(named) }
      state.stageAssistant = { ...assistant, cue: delivery }
    }
    return state
  }

  /** A frame of the stage display, likewise. */
  monitor(frame: Record<string, unknown>): Record<string, unknown> {
    return { ...frame, trackId: this.alias('track', frame.trackId, this.#projectId) }
  }

  /** The command with the library's own identifiers. */
  action(action: RemoteAction): RemoteAction {
    const own = { ...action } as RemoteAction & { projectId?: string; trackId?: string }
    if (own.projectId !== undefined) {
      const projectId = this.#projects.get(own.projectId)
      if (projectId === undefined) throw new Error('电脑已切换演出，请刷新后重试')
      Object.assign(own, { projectId })
    }
    if (own.trackId !== undefined) {
      const trackId = (own.type === 'editTextCue' ? this.#textCues : this.#tracks).get(own.trackId)
      if (trackId === undefined) throw new Error('曲目已不存在，请刷新列表')
      Object.assign(own, { trackId })
    }
    return own
  }

  /** Whether the command still means the show that is active now, asked at any later time. */
  scopeGuard({ type }: RemoteAction): () => boolean {
    const revision = this.#scopeRevision
    return () => !BOUND_TO_SHOW.has(type) || revision === this.#scopeRevision
  }
}

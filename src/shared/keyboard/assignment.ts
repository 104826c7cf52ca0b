/*
 * Works out what changes when a key goes to a card, an action or a utility, or when the default
 * map returns. A planner reads the caller's records, lets a draft replace those that change, and
 * returns them with the list of owners that lost a key; the given records are not modified.
 * Holders are found by comparing normalized chords, so a differently ordered spelling still
 * matches. An assignment can be refused before the draft exists, whereas a reset has no refusal.
 * Unchanged records keep their identity, and `changed` rests on that alone.
 */
import { cueLabel } from '#shared/show/cards'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { isGridNavigationKey, normalizeQuickPlayKey } from './play-keys'
import {
  ACTIONS,
  DEFAULT_SHORTCUTS,
  isWaveformZoomShortcut,
  type ShortcutAction,
  type ShortcutChord,
  type ShortcutMap,
} from './shortcuts'

/** The interface preference that stores the key of each utility. */
export const utilityFields = { duck: 'duckingShortcut', marker: 'waveformMarkerShortcut' } as const

export type ShortcutUtility = keyof typeof utilityFields
/**
 * Keyed by the preference's field name, not by the utility's name.
 */
export type UtilityChords = Readonly<Record<(typeof utilityFields)[ShortcutUtility], ShortcutChord>>

/** Whatever can own a key. */
export type ShortcutTarget =
  | { readonly kind: 'action'; readonly action: ShortcutAction }
  | { readonly kind: 'utility'; readonly utility: ShortcutUtility }
  | { readonly kind: 'track'; readonly trackId: string }

export type ShortcutProblem = 'invalid' | 'waveform' | 'navigation'

export type ShortcutOwners = {
  readonly projects: readonly Project[]
  readonly shortcuts: ShortcutMap
  readonly preferences: UtilityChords
}

/**
 * The titles are filled in for cards alone; an action or utility is known by its target.
 */
export type ReplacedShortcut = {
  readonly target: ShortcutTarget
  readonly trackTitle?: string
  readonly projectTitle?: string
}

export type AcceptedShortcutPlan = ShortcutOwners & {
  readonly ok: true
  /** Who loses the key. */
  readonly replaced: readonly ReplacedShortcut[]
  /**
   * Can be true with nobody replaced, as when a free key is given.
   */
  readonly changed: boolean
}
export type ShortcutAssignmentPlan =
  AcceptedShortcutPlan | { readonly ok: false; readonly reason: ShortcutProblem | 'missing-track' }

const UTILITIES = Object.keys(utilityFields) as ShortcutUtility[]

/**
 * Asks for own properties, so an inherited name such as `toString` is no action. Whether a card
 * exists is left to `planShortcutAssignment`.
 */
function isKnownTarget(target: ShortcutTarget): boolean {
  if (target.kind === 'action') return Object.hasOwn(DEFAULT_SHORTCUTS, target.action)
  if (target.kind === 'utility') return Object.hasOwn(utilityFields, target.utility)
  return target.kind === 'track'
}

/** Why a target can't have a key; clearing is always allowed. */
export function shortcutAssignmentProblem(
  target: ShortcutTarget,
  key: ShortcutChord | null | undefined,
): ShortcutProblem | undefined {
  if (!isKnownTarget(target)) return 'invalid'
  if (!key) return undefined
  // The tests below compare exact text, so they need the one spelling.
  const chord = normalizeQuickPlayKey(key)
  if (!chord) return 'invalid'
  if (isWaveformZoomShortcut(chord)) return 'waveform'
  if (target.kind !== 'action' && isGridNavigationKey(chord)) return 'navigation'
  return undefined
}

/** Collects changes and copies a record only when something in it really changes. */
class PlanDraft {
  readonly replaced: ReplacedShortcut[] = []
  projects: readonly Project[]
  shortcuts: ShortcutMap
  preferences: UtilityChords

  constructor(readonly before: ShortcutOwners) {
    this.projects = before.projects
    this.shortcuts = before.shortcuts
    this.preferences = before.preferences
  }

  setAction(action: ShortcutAction, chord: ShortcutChord): void {
    if (this.shortcuts[action] !== chord) this.shortcuts = { ...this.shortcuts, [action]: chord }
  }

  setUtility(utility: ShortcutUtility, chord: ShortcutChord): void {
    const field = utilityFields[utility]
    if (this.preferences[field] !== chord) this.preferences = { ...this.preferences, [field]: chord }
  }

  /** Gives each music card of a show the key that `keyFor` answers; "keep" leaves the card alone. */
  setCards(project: Project, keyFor: (track: AudioTrack) => ShortcutChord | undefined | 'keep'): void {
    const tracks = project.tracks.map((track) => {
      const key = isAudioTrack(track) ? keyFor(track) : 'keep'
      // Here `undefined` means no key, so a card that has none already is returned as it is.
      if (!isAudioTrack(track) || key === 'keep' || key === track.quickPlayKey) return track
      const { quickPlayKey: _, ...rest } = track
      return key ? { ...rest, quickPlayKey: key } : rest
    })
    // `map` makes a new array even when no card changed; without this test the show would count as
    // changed.
    if (tracks.every((track, index) => track === project.tracks[index])) return
    // The show is found by identity, so a second call with the same object after a change would
    // find nothing.
    this.projects = this.projects.map((other) => (other === project ? { ...project, tracks } : other))
  }

  replaceCard(track: AudioTrack, project: Project): void {
    this.replaced.push({
      target: { kind: 'track', trackId: track.id },
      trackTitle: cueLabel(track),
      projectTitle: project.name,
    })
  }

  finish(): AcceptedShortcutPlan {
    const { projects, shortcuts, preferences, replaced, before } = this
    const changed =
      projects !== before.projects || shortcuts !== before.shortcuts || preferences !== before.preferences
    return { ok: true, projects, shortcuts, preferences, replaced, changed }
  }
}

/** Gives a key to one owner and takes it from all others; nothing is changed here, only planned. */
export function planShortcutAssignment(
  before: ShortcutOwners,
  target: ShortcutTarget,
  key: ShortcutChord | null | undefined,
): ShortcutAssignmentPlan {
  const problem = shortcutAssignmentProblem(target, key)
  if (problem) return { ok: false, reason: problem }
  const chord = normalizeQuickPlayKey(key)
  const trackId = target.kind === 'track' ? target.trackId : undefined
  const owner = before.projects.find((project) =>
    project.tracks.some((track) => isAudioTrack(track) && track.id === trackId),
  )
  if (trackId !== undefined && !owner) return { ok: false, reason: 'missing-track' }

  const draft = new PlanDraft(before)
  // When a key is cleared, `chord` is undefined; without the first test, each owner without a
  // valid key would seem to hold it.
  const holds = (value: unknown) => chord !== undefined && normalizeQuickPlayKey(value) === chord

  for (const action of ACTIONS) {
    // The target is no loser of its own key.
    if (target.kind === 'action' && target.action === action) continue
    if (!holds(before.shortcuts[action])) continue
    draft.setAction(action, '')
    draft.replaced.push({ target: { kind: 'action', action } })
  }
  for (const utility of UTILITIES) {
    if (target.kind === 'utility' && target.utility === utility) continue
    if (!holds(before.preferences[utilityFields[utility]])) continue
    draft.setUtility(utility, '')
    draft.replaced.push({ target: { kind: 'utility', utility } })
  }
  // A card takes its key from cards of its own show alone: each show may use the key for another card.
  for (const project of owner ? [owner] : before.projects) {
    draft.setCards(project, (track) => {
      // Comes before `holds`, so that the target isn't listed as replaced when it has this key
      // already.
      if (track.id === trackId) return chord
      if (!holds(track.quickPlayKey)) return 'keep'
      draft.replaceCard(track, project)
      return undefined
    })
  }
  // Maps and preferences store the empty text for no key, whereas a card drops the property.
  if (target.kind === 'action') draft.setAction(target.action, chord ?? '')
  if (target.kind === 'utility') draft.setUtility(target.utility, chord ?? '')
  return draft.finish()
}

/** Brings back the default map; cards and utilities give way to its keys. */
export function planShortcutReset(before: ShortcutOwners): AcceptedShortcutPlan {
  // Actions without a default would put the empty text in the set, so it is filtered out.
  const defaults = new Set<string | undefined>(
    ACTIONS.map((action) => DEFAULT_SHORTCUTS[action]).filter(Boolean),
  )
  const draft = new PlanDraft(before)
  for (const project of before.projects) {
    draft.setCards(project, (track) => {
      if (!defaults.has(normalizeQuickPlayKey(track.quickPlayKey))) return 'keep'
      draft.replaceCard(track, project)
      return undefined
    })
  }
  for (const utility of UTILITIES) {
    const stored = before.preferences[utilityFields[utility]]
    // Ducking keeps a key that no default claims, such as F8, but a marker key such as KeyM is
    // cleared in any case.
    if (!stored || (utility === 'duck' && !defaults.has(normalizeQuickPlayKey(stored)))) continue
    draft.setUtility(utility, '')
    draft.replaced.push({ target: { kind: 'utility', utility } })
  }
  // Defaults already in place leave the map's identity alone, so a second reset reports no change.
  for (const action of ACTIONS) draft.setAction(action, DEFAULT_SHORTCUTS[action])
  return draft.finish()
}

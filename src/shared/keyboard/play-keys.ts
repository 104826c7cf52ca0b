import { isAudioTrack, type Track } from '#shared/show/records'
import { ACTIONS, MODIFIER_ORDER, type ShortcutChord, type ShortcutMap } from './shortcuts'

const MODIFIER_KEY = /^(Control|Meta|Alt|Shift|OS)(Left|Right)?$/
const NO_KEY = new Set(['Tab', 'Dead', 'Process', 'Unidentified'])

/** The one spelling of a card's play key, or none for what no key press can produce. */
export function normalizeQuickPlayKey(value: unknown): ShortcutChord | undefined {
  if (typeof value !== 'string' || value.length > 96) return undefined
  const modifiers = value.trim().split('+')
  const base = modifiers.pop() ?? ''
  if (!/^[A-Za-z][A-Za-z0-9]*$/.test(base) || MODIFIER_KEY.test(base) || NO_KEY.has(base)) return undefined
  const ordered = MODIFIER_ORDER.filter((name) => modifiers.includes(name))
  if (ordered.length !== modifiers.length) return undefined
  return [...ordered, base].join('+')
}

/** The arrows, alone or with Shift, walk through the library. */
export function isGridNavigationKey(chord: ShortcutChord): boolean {
  return /^(Shift\+)?Arrow(Left|Right|Up|Down)$/.test(chord)
}

/** From play key to card. A key that two cards hold plays neither: the operator must not be surprised. */
export function quickPlayIndex(
  tracks: readonly Track[],
  shortcuts: ShortcutMap,
): ReadonlyMap<ShortcutChord, Track> {
  const index = new Map<ShortcutChord, Track>()
  const taken = new Set(ACTIONS.map((action) => shortcuts[action]))
  const ambiguous = new Set<ShortcutChord>()
  for (const track of tracks) {
    const key = isAudioTrack(track) ? normalizeQuickPlayKey(track.quickPlayKey) : undefined
    if (!key || isGridNavigationKey(key) || taken.has(key) || ambiguous.has(key)) continue
    if (index.delete(key)) ambiguous.add(key)
    else index.set(key, track)
  }
  return index
}

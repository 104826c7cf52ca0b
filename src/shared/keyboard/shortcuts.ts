import { isRecord } from '#shared/values'

/** A key combination as text, such as "Mod+KeyA"; the empty text means unassigned. */
export type ShortcutChord = string

/**
 * The order counts: of two actions that claim one chord, the earlier keeps it.
 */
export const DEFAULT_SHORTCUTS = {
  play: 'Enter',
  toggle: 'Space',
  stop: 'Escape',
  previous: 'PageUp',
  next: 'PageDown',
  selectAll: 'Mod+KeyA',
  copy: 'Mod+KeyC',
  paste: 'Mod+KeyV',
  duplicate: 'Mod+KeyD',
  delete: 'Delete',
  clearPlayed: '',
  toggleSequence: '',
  selectPrevious: '',
  selectNext: '',
  volumeUp: '',
  volumeDown: '',
  scrollUp: '',
  scrollDown: '',
} as const satisfies Record<string, ShortcutChord>

export type ShortcutAction = keyof typeof DEFAULT_SHORTCUTS
export type ShortcutMap = Readonly<Record<ShortcutAction, ShortcutChord>>

export const ACTIONS = Object.keys(DEFAULT_SHORTCUTS) as ShortcutAction[]

export type ShortcutLabel = {
  readonly action: ShortcutAction
  readonly label: string
  readonly group: string
}

const labelled = (group: string, labels: [ShortcutAction, string][]): ShortcutLabel[] =>
  labels.map(([action, label]) => ({ action, label, group }))

/** In the order in which settings list them. */
export const SHORTCUT_LABELS: readonly ShortcutLabel[] = [
  ...labelled('播放', [
    ['selectPrevious', '选中上一曲'],
    ['selectNext', '选中下一曲'],
    ['scrollUp', '向上滚动音乐列表'],
    ['scrollDown', '向下滚动音乐列表'],
    ['play', '播放所选音乐'],
    ['toggle', '暂停 / 继续'],
    ['stop', '全部停止'],
    ['previous', '播放上一首'],
    ['next', '播放下一首'],
    ['volumeUp', '音量增加'],
    ['volumeDown', '音量减少'],
    ['toggleSequence', '切换顺序播放'],
    ['clearPlayed', '清除已播放标记'],
  ]),
  ...labelled('编辑', [
    ['selectAll', '全选可见音乐'],
    ['copy', '复制音乐'],
    ['paste', '粘贴音乐'],
    ['duplicate', '创建副本'],
    ['delete', '删除所选音乐'],
  ]),
]

export const MODIFIER_ORDER = ['Mod', 'Alt', 'Shift'] as const
export type Modifier = (typeof MODIFIER_ORDER)[number]

/** The modifier sets that are tried in turn when a default chord is taken. */
const MODIFIER_OPTIONS: readonly (readonly Modifier[])[] = [
  [],
  ['Alt'],
  ['Mod', 'Alt'],
  ['Mod', 'Alt', 'Shift'],
  ['Shift'],
  ['Mod'],
  ['Mod', 'Shift'],
  ['Alt', 'Shift'],
]

const WAVEFORM_ZOOM_CHORDS: ReadonlySet<string> = new Set([
  'Shift+ArrowLeft',
  'Shift+ArrowRight',
  'Mod+ArrowUp',
  'Mod+ArrowDown',
])

export type ModifierState = {
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
}
/** What a chord needs of a keyboard event. */
export type KeyPress = ModifierState & { readonly key: string; readonly code: string }

const NO_CHORD = new Set(['Control', 'Meta', 'Alt', 'Shift', 'Tab'])
const LOGICAL_KEYS = new Set(['Enter', 'Escape', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'])

export function shortcutFromEvent(event: KeyPress): ShortcutChord | undefined {
  if (NO_CHORD.has(event.key)) return undefined
  const pieces: string[] = []
  if (event.ctrlKey || event.metaKey) pieces.push('Mod')
  if (event.altKey) pieces.push('Alt')
  if (event.shiftKey) pieces.push('Shift')
  const base = event.code !== 'Space' && LOGICAL_KEYS.has(event.key) ? event.key : event.code || event.key
  return [...pieces, base === ' ' ? 'Space' : base].join('+')
}

/**
 * What a key press may be given to, the closest first. Without NumLock some digits of the keypad are arrows: a cue on
 * such a key plays all the same.
 */
export function chordsFromEvent(event: KeyPress): ShortcutChord[] {
  const chord = shortcutFromEvent(event)
  if (!chord) return []
  const isKeypadArrow = event.code.startsWith('Numpad') && event.key.startsWith('Arrow')
  return isKeypadArrow ? [chord.replace(event.key, event.code), chord] : [chord]
}

/** The four chords that zoom the stage waveform and can't be given to anything else. */
export function isWaveformZoomShortcut(chord: ShortcutChord): boolean {
  return WAVEFORM_ZOOM_CHORDS.has(chord)
}

export function shortcutActionForEvent(event: KeyPress, shortcuts: ShortcutMap): ShortcutAction | undefined {
  const chords = chordsFromEvent(event).filter((chord) => !isWaveformZoomShortcut(chord))
  return chords.map((chord) => ACTIONS.find((action) => shortcuts[action] === chord)).find(Boolean)
}

/** The chord with each modifier set added to its own, in the order in which free ones are looked for. */
function shortcutAlternatives(chord: ShortcutChord): ShortcutChord[] {
  const pieces = chord.split('+')
  const base = pieces.pop() ?? ''
  return MODIFIER_OPTIONS.map((option) =>
    [...MODIFIER_ORDER.filter((name) => pieces.includes(name) || option.includes(name)), base].join('+'),
  )
}

const FALLBACK_KEYS = Array.from({ length: 24 }, (_, index) => `F${index + 1}`)

interface MapRules {
  readonly actions: readonly ShortcutAction[]
  /** Whether an action can be without a chord; otherwise it gets a free one. */
  readonly preserveUnassigned: boolean
  readonly accepts: (chord: ShortcutChord) => boolean
}

function completeMap(value: unknown, { actions, preserveUnassigned, accepts }: MapRules): ShortcutMap {
  const stored = isRecord(value) ? value : {}
  const map: Partial<Record<ShortcutAction, ShortcutChord>> = {}
  const assigned = new Set<ShortcutChord>()
  const isFree = (chord: string) => chord !== '' && !isWaveformZoomShortcut(chord) && !assigned.has(chord)
  const assign = (action: ShortcutAction, chord = '') => {
    map[action] = chord
    if (chord) assigned.add(chord)
  }

  const isCleared = (action: ShortcutAction) =>
    preserveUnassigned && Object.hasOwn(stored, action) && stored[action] === ''
  for (const action of actions) {
    const given = Object.hasOwn(stored, action) ? stored[action] : undefined
    const chord = typeof given === 'string' ? given.trim() : ''
    assign(action, isFree(chord) && accepts(chord) ? chord : '')
  }
  for (const action of actions) {
    if (map[action] || isCleared(action) || !DEFAULT_SHORTCUTS[action]) continue
    assign(action, [DEFAULT_SHORTCUTS[action], ...FALLBACK_KEYS].flatMap(shortcutAlternatives).find(isFree))
  }
  return map as ShortcutMap
}

/** A complete map out of any value: bad, reserved and doubled chords give way to free ones. */
export function normalizeShortcutMap(value: unknown): ShortcutMap {
  return completeMap(value, { actions: ACTIONS, preserveUnassigned: true, accepts: () => true })
}

const PORTABLE_CHORD = /^(Mod\+)?(Alt\+)?(Shift\+)?[A-Za-z][A-Za-z0-9]{0,40}$/

/** A map that travels to other computers: only with chords that are written as every release writes them. */
export function normalizeShortcuts(
  value: unknown,
  { actions = ACTIONS, preserveUnassigned = true }: Partial<Omit<MapRules, 'accepts'>> = {},
): ShortcutMap {
  return completeMap(value, { actions, preserveUnassigned, accepts: (chord) => PORTABLE_CHORD.test(chord) })
}

const KEY_LABELS: Readonly<Record<string, string>> = {
  Mod: 'Ctrl',
  Enter: '回车',
  Space: '空格',
  Escape: 'Esc',
  ArrowLeft: '←',
  ArrowRight: '→',
  ArrowUp: '↑',
  ArrowDown: '↓',
  PageUp: 'Page Up',
  PageDown: 'Page Down',
  MediaTrackPrevious: '媒体上一首',
  MediaTrackNext: '媒体下一首',
}
const MAC_KEY_LABELS: Readonly<Record<string, string>> = { ...KEY_LABELS, Mod: '⌘', Alt: '⌥', Shift: '⇧' }

export function displayShortcut(
  chord: ShortcutChord,
  platform = 'web',
  translate: (text: string) => string = (text) => text,
): string {
  if (chord.trim() === '') return translate('未设置')
  const labels = platform === 'darwin' ? MAC_KEY_LABELS : KEY_LABELS
  const pieces = chord.split('+').map((piece) => {
    const label = Object.hasOwn(labels, piece)
      ? labels[piece]!
      : piece.replace(/^Key/, '').replace(/^Digit/, '')
    return /[\u3400-\u9fff]/.test(label) ? translate(label) : label
  })
  return pieces.join(platform === 'darwin' ? '' : ' + ')
}

export type ZoomDirection = 1 | -1

/** Shift with left and right stretches the stage waveform in time. */
export function waveformZoomDirection(event: KeyPress): ZoomDirection | undefined {
  if (!event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return undefined
  if (event.key === 'ArrowRight') return 1
  return event.key === 'ArrowLeft' ? -1 : undefined
}

/** The physical Control key with up and down, on every system, stretches the waveform's height. */
export function waveformVerticalZoomDirection(event: KeyPress): ZoomDirection | undefined {
  if (!event.ctrlKey || event.shiftKey || event.metaKey || event.altKey) return undefined
  if (event.key === 'ArrowUp') return 1
  return event.key === 'ArrowDown' ? -1 : undefined
}

/** The click that sets a marker: with Command on macOS, with Alt elsewhere. */
export function isWaveformMarkerGesture(
  event: ModifierState & { readonly button: number },
  platform: string,
): boolean {
  if (event.button !== 0 || event.ctrlKey || event.shiftKey) return false
  return platform === 'darwin' ? event.metaKey && !event.altKey : event.altKey && !event.metaKey
}

/** What the stop chord does inside a text field. */
export function stopWhileTyping(stopChord: ShortcutChord): 'stop' | 'leave-field' | 'ignore' {
  const pieces = stopChord.split('+')
  const base = pieces.at(-1) ?? ''
  if (pieces.includes('Mod') || pieces.includes('Alt') || /^F\d{1,2}$/.test(base)) return 'stop'
  return base === 'Escape' ? 'leave-field' : 'ignore'
}

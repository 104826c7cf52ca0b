import { quickPlayIndex } from '#shared/keyboard/play-keys'
import type { ShortcutAction, ShortcutChord } from '#shared/keyboard/shortcuts'
import { sequentialInCategory } from '#shared/show/order/sequences'
import type { EditingState } from '../editing/state'
import { memo } from '../player/core/memo'
import type { Player } from '../player/player'

const VOLUME_STEP = 5
const SCROLL_PIXELS = 180

/** What the key dispatcher may call; the record is the same as long as the window lives. */
export interface KeyboardCommands {
  onEnter(): void
  onSpace(): void
  /** Everything stops. What Escape closes has been asked before. */
  onEscape(): void
  onPrevious(): void
  onNext(): void
  onSelectPrevious(): void
  onSelectNext(): void
  onVolumeUp(): void
  onVolumeDown(): void
  onScrollUp(): void
  onScrollDown(): void
  onSelectAll(): void
  onCopy(): void
  onPaste(): void
  onDuplicate(): void
  onDelete(): void
  onClearPlayed(): void
  onToggleSequence(): void
  onDuck(): void
  duckShortcut(): ShortcutChord | null
  waveformMarkerShortcut(): ShortcutChord | null
  /** The stop key took the focus out of a text field; `stopKey` as the operator reads it. */
  onLeftField(stopKey: string): void
  /** A key did nothing, since it was meant for a text field that is gone. */
  onLostField(): void
  /** A programme sheet lies over the window, and Enter closes it. */
  isProgramOpen(): boolean
  onCloseProgram(): void
  /** What a card's own play key does; none for any other chord. */
  quickPlayForKey(chord: ShortcutChord): (() => void) | null
}

/** Which command an action's key calls. */
export const COMMAND_FOR_SHORTCUT = {
  play: 'onEnter',
  toggle: 'onSpace',
  stop: 'onEscape',
  previous: 'onPrevious',
  next: 'onNext',
  selectAll: 'onSelectAll',
  copy: 'onCopy',
  paste: 'onPaste',
  duplicate: 'onDuplicate',
  delete: 'onDelete',
  clearPlayed: 'onClearPlayed',
  toggleSequence: 'onToggleSequence',
  selectPrevious: 'onSelectPrevious',
  selectNext: 'onSelectNext',
  volumeUp: 'onVolumeUp',
  volumeDown: 'onVolumeDown',
  scrollUp: 'onScrollUp',
  scrollDown: 'onScrollDown',
} as const satisfies Record<ShortcutAction, keyof KeyboardCommands>

/** The window's own events, which the library hears: it alone knows its cells and its scrolling. */
export const SELECT_ADJACENT = 'ombrix-select-adjacent'
export const SCROLL_LIBRARY = 'ombrix-scroll-library'

const tell = (name: string, detail: unknown) => window.dispatchEvent(new CustomEvent(name, { detail }))

export function createKeyboardCommands(
  player: Player,
  { programme }: Pick<EditingState, 'programme'>,
): KeyboardCommands {
  const { env, store, library, derived, ops } = player
  const playKeys = memo(
    () => [library.activeProject()?.tracks, store.get().shortcuts],
    (tracks, shortcuts) => quickPlayIndex(tracks ?? [], shortcuts),
  )

  async function navigate(direction: 1 | -1): Promise<void> {
    const refusal = await ops.navigateTrack(direction)
    if (refusal?.message) ops.notify(refusal.message)
  }

  return {
    onEnter: () => ops.playSelectionCommand(),
    onSpace: () => ops.toggleCurrentPlayback(),
    onEscape: () => ops.requestEscapeStopAll(),
    onPrevious: () => void navigate(-1),
    onNext: () => void navigate(1),
    onSelectPrevious: () => tell(SELECT_ADJACENT, 'left'),
    onSelectNext: () => tell(SELECT_ADJACENT, 'right'),
    onVolumeUp: () => ops.changeVolume(store.get().volume + VOLUME_STEP),
    onVolumeDown: () => ops.changeVolume(store.get().volume - VOLUME_STEP),
    onScrollUp: () => tell(SCROLL_LIBRARY, -SCROLL_PIXELS),
    onScrollDown: () => tell(SCROLL_LIBRARY, SCROLL_PIXELS),
    onSelectAll: () => ops.selectManyTracks(derived.visible().map((track) => track.id)),
    onCopy: () => ops.copySelectedTracks(),
    onPaste: () => ops.pasteCopiedTracks(),
    onDuplicate: () => ops.duplicateSelectedTracks(),
    onDelete: () => ops.requestDeleteSelectedTracks(),
    onClearPlayed: () => ops.resetPlayedTracks(),
    onToggleSequence() {
      const on = sequentialInCategory(library.activeProject(), store.get().activeCategoryId)
      ops.setSequentialPlay(!on)
    },
    onDuck: () => ops.toggleDucking(),
    duckShortcut() {
      const { duckingEnabled, duckingShortcut } = env.preferences.get()
      return duckingEnabled ? duckingShortcut || null : null
    },
    waveformMarkerShortcut: () => env.preferences.get().waveformMarkerShortcut || null,
    onLeftField: (stopKey) => ops.notify(`已离开输入框，再按 ${stopKey} 停止全部音乐`),
    onLostField: () => ops.notify('输入框已关闭，按键暂不生效。停顿片刻或点一下鼠标即可恢复。'),
    isProgramOpen: () => programme.get()?.detached === false,
    onCloseProgram: () => programme.set(null),
    quickPlayForKey(chord) {
      if (store.get().restore === 'running') return null
      const track = playKeys().get(chord)
      return track ? () => void ops.playCue(track, { key: true }) : null
    },
  }
}

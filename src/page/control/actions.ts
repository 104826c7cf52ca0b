import { isContinuous, type MidiAction } from '#shared/control/actions'
import type { MidiCommand } from '#shared/control/trigger'
import { musicControlTarget } from '#shared/show/order/order'
import { isAudioTrack } from '#shared/show/records'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import { COMMAND_FOR_SHORTCUT, type KeyboardCommands, SCROLL_LIBRARY } from '../keyboard/commands'
import { WAVEFORM_MARKER } from '../keyboard/dispatcher'
import { pageBlocks } from '../keyboard/page-blocks'
import { isCapturingShortcut, isTextEntryTarget } from '../keyboard/playback-surface'
import type { Player } from '../player/player'

/** A fader that rests this long has ended its movement. */
const MOVEMENT_MS = 1000

/** What acts on the window, not on the sound: it belongs to whatever lies over the window, or is being typed in. */
const ON_WINDOW: ReadonlySet<MidiAction> = new Set([
  'selectPrevious',
  'selectNext',
  'scrollList',
  'clearPlayed',
  'toggleSequence',
  'marker',
] as const)

function isWindowCovered(page: Document): boolean {
  const { dialog, menu } = pageBlocks(page)
  const focused = page.activeElement
  const inField = isTextEntryTarget(focused) || focused?.closest('input, textarea, select, [role="listbox"]')
  return dialog || menu || isCapturingShortcut(page) || !!inField
}

const tell = (name: string, detail?: number) => window.dispatchEvent(new CustomEvent(name, { detail }))

/** Lets learned controls do what the keys do. */
export function createMidiActions(
  { env, store, derived, guards, ops }: Player,
  commands: KeyboardCommands,
): (command: MidiCommand) => void {
  /** When each continuous control moved last. */
  const moved = new Map<MidiAction, number>()

  /** A fader sends a hundred messages a second: one entry for each movement leaves room for everything else. */
  function record(action: MidiAction): void {
    const now = env.now()
    const before = moved.get(action)
    if (isContinuous(action)) moved.set(action, now)
    if (before !== undefined && now - before < MOVEMENT_MS) return
    recordPlaybackDiagnostic('input.action', { source: 'midi', reason: action })
  }

  /** For operators who skip text cards, "play" means the nearest music; false when there is none. */
  function selectMusic(): boolean {
    const { selected } = derived.readSelection()
    if (!env.preferences.get().skipTextCues || (selected && isAudioTrack(selected))) return true
    const track = musicControlTarget(derived.visible(), store.get().selection.primaryId)
    if (track) ops.setSelection(track.id)
    else ops.notify('当前列表没有可播放的音乐')
    return track !== null
  }

  return (command) => {
    const { action } = command
    record(action)
    const refusal = guards.remote(action, 'midi')
    if (refusal) {
      if (refusal.message) ops.notify(refusal.message)
      return
    }
    if (ON_WINDOW.has(action) && isWindowCovered(document)) return
    switch (action) {
      case 'stop':
        return ops.stopAll()
      case 'volume':
        return ops.changeVolume((command.relative ? store.get().volume : 0) + command.value * 100)
      case 'scrollList':
        return void tell(SCROLL_LIBRARY, command.value)
      case 'marker':
        return void tell(WAVEFORM_MARKER)
      case 'duck':
        return commands.onDuck()
      default:
        if ((action === 'play' || action === 'toggle') && !selectMusic()) return
        commands[COMMAND_FOR_SHORTCUT[action]]()
    }
  }
}

import type { ShortcutTarget } from '#shared/keyboard/assignment'
import { focusPlaybackSurface } from '../keyboard/playback-surface'
import { useShortcutRecorder } from '../keyboard/use-shortcut-recorder'
import { usePlayer } from '../player/use-player'

const backToPlayback = (button: Element) => focusPlaybackSurface(button, button.ownerDocument)

/** A recorder whose key holds at once; the next key is playback's again. */
export function useSettingsRecorder(target: ShortcutTarget) {
  const { ops } = usePlayer()
  const recorder = useShortcutRecorder(target, ops.assignShortcut, { onTaken: backToPlayback })
  return { ...recorder, clear: () => recorder.tell(ops.assignShortcut(target, '')) }
}

import { type KeyboardEvent, useState } from 'react'
import { type ShortcutTarget, shortcutAssignmentProblem } from '#shared/keyboard/assignment'
import { chordsFromEvent, type ShortcutChord } from '#shared/keyboard/shortcuts'
import { REFUSED } from '../player/commands/shortcuts'
import type { ShortcutAnswer } from '../player/core/ops'

interface RecorderOptions {
  /** It waits for a key from the beginning. */
  startsCapturing?: boolean
  /** A key was taken: where the focus goes from the button. */
  onTaken?: (button: Element) => void
}

/** One recorder's state: hand `button` to the capture button and `feedback` to the line under it. */
export function useShortcutRecorder(
  target: ShortcutTarget,
  assign: (target: ShortcutTarget, chord: ShortcutChord) => ShortcutAnswer,
  { startsCapturing = false, onTaken }: RecorderOptions = {},
) {
  const [capturing, setCapturing] = useState(startsCapturing)
  const [told, setTold] = useState<{ message: string; error: boolean } | null>(null)

  function record(event: KeyboardEvent) {
    if (!capturing) return
    if (event.key === 'Tab') return setCapturing(false)
    if (event.nativeEvent.isComposing || event.keyCode === 229) return
    event.preventDefault()
    event.stopPropagation()
    if (event.repeat) return
    if (event.key === 'Escape') {
      setTold(null)
      return setCapturing(false)
    }
    const [chord] = chordsFromEvent(event.nativeEvent)
    if (!chord) return
    const problem = shortcutAssignmentProblem(target, chord)
    if (problem) return setTold({ message: REFUSED[problem], error: true })
    if (tell(assign(target, chord))) onTaken?.(event.currentTarget)
  }

  /** Shows what a change of keys has led to; one that worked ends the recording. */
  function tell({ ok, message }: ShortcutAnswer): boolean {
    setTold({ message, error: !ok })
    if (ok) setCapturing(false)
    return ok
  }

  return {
    tell,
    button: {
      capturing,
      onClick() {
        setTold(null)
        setCapturing(true)
      },
      onKeyDown: record,
      onBlur: () => setCapturing(false),
    },
    feedback: {
      message: told?.message,
      error: told?.error ?? false,
      fallback: capturing ? '按下新按键；Esc 取消，Tab 离开' : undefined,
    },
  }
}

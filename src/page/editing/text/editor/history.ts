import type { EditHint, TextRange } from '../runs'
import type { CueContent } from './content'

export interface Moment extends CueContent {
  /** None until the operator has put the caret somewhere. */
  readonly selection: TextRange | null
}

/** Of a change that the next one may continue: a letter typed behind a letter, a colour that is still being chosen. */
export interface Stretch {
  /** It belongs to the step before, if that ended with this. */
  readonly from: string
  readonly to: string
}

/** Kinds of input that go on from one to the next. Everything else is a step by itself. */
const TYPING: Readonly<Record<string, string>> = {
  insertText: 'write',
  insertLineBreak: 'write',
  insertCompositionText: 'write',
  deleteContentBackward: 'back',
  deleteContentForward: 'forward',
}

/** Typing goes on while the caret stays where it was left, up to the end of the line. */
export function typingStretch(hint: EditHint | undefined, caret: number): Stretch | undefined {
  const kind = TYPING[hint?.inputType ?? '']
  if (!hint || !kind) return undefined
  const goesOn = hint.start === hint.end && hint.inputType !== 'insertLineBreak'
  return { from: goesOn ? `${kind} ${hint.start}` : '', to: `${kind} ${caret}` }
}

const MAX_STEPS = 200

/** What a text was like before each step, and before each that was taken back. */
export function createHistory() {
  const past: Moment[] = []
  const future: Moment[] = []
  let open: string | null = null

  const step = (from: Moment[], to: Moment[], now: Moment): Moment | undefined => {
    const moment = from.pop()
    if (moment) to.push(now)
    open = null
    return moment
  }

  return {
    /** Call with what stands there before a change. */
    remember(before: Moment, stretch?: Stretch): void {
      future.length = 0
      if (open === null || stretch?.from !== open) past.push(before)
      if (past.length > MAX_STEPS) past.shift()
      open = stretch?.to ?? null
    },
    undo: (now: Moment) => step(past, future, now),
    redo: (now: Moment) => step(future, past, now),
  }
}

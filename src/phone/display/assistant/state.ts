import type { PhoneDelivery, PhoneTextCue } from '#shared/remote/records'
import type { DisplayView } from '../page'

const FRESH_MS = 5000

/** What the computer says of cues is of now: a confirmation would arrive. */
export const isAssistantFresh = ({ assistant, isRefused }: DisplayView, now: number): boolean =>
  assistant.isAvailable && !isRefused && now - assistant.answeredAt < FRESH_MS

export const notesOf = (delivery: PhoneDelivery | null): readonly PhoneTextCue[] =>
  (delivery?.cues ?? (delivery ? [delivery.cue] : [])).filter(({ kind }) => kind === 'note')

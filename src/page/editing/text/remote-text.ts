import { isNoteTrack, type TextFields, type Track } from '#shared/show/records'
import { normalizeNoteContent } from '#shared/show/text-content'
import { editCueText, MAX_CUE_TEXT } from './runs'

const isCueText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_CUE_TEXT

/**
 * What a text written on a phone changes in a card: its text alone, and only when the phone had seen the text that
 * stands there now. Otherwise it throws words for the phone.
 */
export function remoteTextCuePatch(
  card: Track | null | undefined,
  { text, baseText }: { readonly text?: unknown; readonly baseText?: unknown },
): Required<Pick<TextFields, 'noteText' | 'noteRuns' | 'noteContentVersion'>> {
  if (!card || !isNoteTrack(card)) throw new Error('文字卡已不存在，请刷新后重试')
  if (!isCueText(text) || !isCueText(baseText)) throw new Error('文字内容无效或超过 20,000 字')
  const current = normalizeNoteContent(card)
  if (current.noteText !== baseText) throw new Error('内容已在其他端修改，请重新载入后再保存')
  return {
    noteText: text,
    noteRuns: editCueText(current.noteText, text, current.noteRuns),
    noteContentVersion: 1,
  }
}

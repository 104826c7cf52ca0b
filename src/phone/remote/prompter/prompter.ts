import type { PhoneTextCue } from '#shared/remote/records'
import { fillSelect, fontSize, paint, selected } from '../../common/cue-text'
import { find, setAttribute, setText } from '../../common/dom'
import { kept } from '../../common/storage'
import type { Computer } from '../computer'
import { isConnected, type RemotePage } from '../page'
import type { Polls } from '../polls'
import { type Editor, UNEDITABLE } from './editor'
import { createPromptLyrics } from './lyrics'

const SIZE_KEY = 'ombrix-remote-prompt-size'
const SIZE_STEP = 2

/** What is read from the phone on stage: a text card, or the lyrics of the playing card. */
export function createPrompter(page: RemotePage, computer: Computer, polls: Polls, editor: Editor): void {
  const panel = find('#prompter')
  const reader = find('#prompt-text')
  const lyrics = find('#prompt-lyrics')
  const cards = find<HTMLSelectElement>('#prompt-card')
  const editButton = find<HTMLButtonElement>('#edit-button')
  const [smaller, larger] = [find<HTMLButtonElement>('#smaller'), find<HTMLButtonElement>('#larger')]
  const sources = Array.from(panel.querySelectorAll<HTMLButtonElement>('[data-source]'))
  let size = fontSize(kept.read(SIZE_KEY))
  let chosenId = ''
  let chosenIn = ''

  createPromptLyrics(page, computer, () => size)

  const cues = () => page.view.state?.textCues ?? []

  for (const source of sources) {
    source.addEventListener('click', () => {
      const lyricsChosen = source.dataset.source === 'lyrics'
      if (lyricsChosen === page.view.lyricsChosen) return
      page.set({ lyricsChosen })
      chosenId = ''
      draw()
      void polls.refresh()
    })
  }
  cards.addEventListener('change', () => {
    chosenId = cards.value
    draw()
    void polls.refresh()
  })
  for (const [button, step] of [
    [smaller, -SIZE_STEP],
    [larger, SIZE_STEP],
  ] as const) {
    button.addEventListener('click', () => {
      size = fontSize(size + step)
      kept.write(SIZE_KEY, String(size))
      draw()
    })
  }
  editButton.addEventListener('click', () => {
    const cue = selected(cues(), chosenId)
    if (cue) editor.open(cue)
  })

  function draw(): void {
    const { t, view } = page
    const { state, lyricsChosen } = view
    if (chosenIn !== (state?.projectId ?? '')) {
      chosenIn = state?.projectId ?? ''
      chosenId = ''
    }
    const cue = lyricsChosen ? undefined : selected(cues(), chosenId)
    if (!cue) chosenId = ''
    panel.hidden = view.mode !== 'prompt'
    for (const source of sources) {
      setAttribute(source, 'aria-pressed', (source.dataset.source === 'lyrics') === lyricsChosen)
    }
    cards.hidden = editButton.hidden = reader.hidden = lyricsChosen
    lyrics.hidden = !lyricsChosen
    const label = ({ kind, name }: PhoneTextCue) => `${t(kind === 'program' ? '节目单' : '提示卡')} · ${name}`
    const more = state?.leftOut && t('另有 {0} 张未列出，请在电脑上查看', state.leftOut.cues)
    fillSelect(cards, cues(), chosenId, t('选择提示卡或节目单'), label, more)
    setText(find('#prompt-size'), String(size))
    smaller.disabled = size <= fontSize(0)
    larger.disabled = size >= fontSize(Number.MAX_VALUE)
    const nothing = cue
      ? '这份内容暂时是空的。'
      : cues().length > 0
        ? '选择上方提示卡或节目单，内容会显示在这里。'
        : '当前演出还没有提示卡或节目单。'
    if (!lyricsChosen) paint(reader, cue, size, t(nothing))

    const isEditable = state?.canEditTextCues === true
    const isReachable = isConnected(view) && cue !== undefined
    editButton.disabled = !isReachable || !isEditable
    setAttribute(editButton, 'title', t(isEditable ? '编辑提词内容' : UNEDITABLE))
    const why = find('#edit-unavailable')
    setText(why, t(UNEDITABLE))
    why.hidden = !isReachable || isEditable
  }
  page.draw(draw)
}

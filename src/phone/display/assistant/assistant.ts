/*
 * Shows the cues of the newest delivery, and sends this phone's confirmation back to the computer.
 * Each drawing takes its state from the shared page record, notices a change of delivery, and then
 * derives the unread mark, the list, the button and the feedback line from it. A confirmation goes
 * out as a request of its own; when it ends, the view is drawn again and the polls are asked for
 * newer state. The delivery id ties it all together: an answer counts as long as its id is still
 * the last one received.
 */
import type { ActionReply } from '#shared/remote/records'
import { clamp } from '#shared/values'
import { paint } from '../../common/cue-text'
import { find, make, setAttribute, setFlag, setText } from '../../common/dom'
import { clockParts } from '../../common/monitor-math'
import { request } from '../../common/request'
import { keptInTab } from '../../common/storage'
import { type DisplayPage, playState } from '../page'
import type { Painter } from '../paint/loop'
import type { Polls } from '../polls'
import { canVibrate, randomHex, readClientId } from './client'
import { isAssistantFresh, notesOf } from './state'

/**
 * A confirmation may take this long; it is handed to the request as its limit.
 */
const LIMIT_MS = 8000
/**
 * Two short pulses of 35 ms with a pause of 45 ms between them.
 */
const PATTERN = [35, 45, 35]
/** Read at arm's length, in the dark. */
const LETTERS = { smallest: 28, largest: 44 }
/**
 * Also a marker: drawing compares the error with this very text, to drop it once a name is there.
 */
const NO_NAME = '请先填写台助称呼'

/** Cues for somebody behind the stage, who confirms each with one press. */
export function createAssistant(page: DisplayPage, polls: Polls, token: string): Painter {
  const clientId = readClientId()
  const viewedKey = `ombrix-cue-viewed-v1:${location.pathname}`
  const view = find('#assistant')
  const cueButton = find('#cue-button')
  const list = find('#cue-list')
  const confirm = find<HTMLButtonElement>('#acknowledge')
  // The id of the delivery last seen with the view open. It is kept for the tab, so a reload
  // doesn't mark the same cues as unread again.
  let viewed = keptInTab.read(viewedKey) ?? ''
  /** The delivery that was there at the last drawing; null until the computer has told any state. */
  let last: string | null = null
  // The id whose confirmation was answered well. It bridges the time until the computer's own list
  // of acknowledgements names this phone.
  let confirmed = ''
  let error = ''
  let drawn = ''
  let sending: { readonly id: string; readonly abort: AbortController } | null = null
  let hasClicked = false

  cueButton.addEventListener('click', () => {
    page.prefer({ view: page.shown === 'assistant' ? 'monitor' : 'assistant' })
    page.set({ overlay: null })
  })
  find('#assistant-name').addEventListener('click', askName)
  confirm.addEventListener('click', () => void acknowledge())
  // Browsers let a page vibrate after somebody has touched it. Clicks made by scripts aren't
  // trusted and don't count; once true, the flag stays true.
  document.addEventListener('click', (event) => {
    hasClicked ||= event.isTrusted
  })
  window.addEventListener('pagehide', () => sending?.abort.abort())

  function askName(): void {
    page.set({ overlay: 'settings' })
    find('#name-field').focus()
  }

  /** Another delivery has come, or the last one was taken away. */
  function receive(id: string): void {
    if (id === last) return
    // The first state after loading is no news: the delivery may have been there for long. Only a
    // change from a known state to a delivery with an id can shake the phone.
    const isNews = id !== '' && last !== null
    last = id
    error = ''
    confirmed = ''
    // A confirmation under way for the former delivery has lost its purpose. Since `last` is
    // changed already, its failure leaves no error under the new cues.
    if (sending && sending.id !== id) sending.abort.abort()
    const isSeen = page.shown === 'assistant' && !document.hidden
    if (!isNews || !isSeen || !hasClicked || !page.view.preferences.assistantVibrate || !canVibrate()) return
    try {
      navigator.vibrate(PATTERN)
    } catch {
      // A browser may refuse it.
    }
  }

  async function acknowledge(): Promise<void> {
    const { assistant, isRefused, preferences } = page.view
    const id = assistant.state?.cue?.deliveryId
    // A second press for the same delivery ends here while the first is under way. A press for
    // another delivery goes through.
    if (!id || sending?.id === id || !assistant.isAvailable || isRefused) return
    const name = preferences.assistantName.trim()
    if (!name) {
      error = NO_NAME
      return askName()
    }
    // This object also marks the attempt: a later one replaces it in `sending`, and the comparison
    // at the end shows whose turn it is.
    const own = { id, abort: new AbortController() }
    sending = own
    error = ''
    // Drawn before the wait, so that the button is disabled and says that it is sending.
    draw()
    try {
      const action = {
        id: `stage_${randomHex(12)}`,
        type: 'stage-assistant-ack',
        deliveryId: id,
        clientId,
        name,
      }
      const options = { body: action, limitMs: LIMIT_MS, signal: own.abort.signal }
      const reply = await request<ActionReply>('api/action', token, options)
      // A refusal by the computer takes the same way as a broken connection or a timeout: the user
      // may press again.
      if (!reply.ok) throw new Error(reply.error)
      if (last === id) confirmed = id
    } catch {
      if (last === id) error = '确认未送达，请重试'
    }
    // An aborted attempt can end after a newer one has begun, and must not clear that one's mark.
    if (sending === own) sending = null
    draw()
    void polls.refresh()
  }

  function drawCues(id: string): void {
    const { t, language } = page
    const delivery = page.view.assistant.state?.cue ?? null
    const notes = notesOf(delivery)
    setText(find('#cue-count'), notes.length > 1 ? String(notes.length) : '')
    setText(find('#cue-foot'), delivery ? t('提示将保留至下一条更新') : '')
    // While the view is open this runs with every painting. Rebuilding the list each time would
    // throw the reader back to the top, so it happens when the delivery or the language changes.
    // Even without a delivery the key holds a space and the language, so it differs from the
    // initial value and the waiting text is drawn once.
    if (drawn === `${id} ${language}`) return
    drawn = `${id} ${language}`
    list.textContent = ''
    for (const note of notes) {
      const section = make('section', 'cue')
      // A missing size or 0 becomes 28, 36 stays 36, and 60 is cut to 44.
      paint(section, note, clamp(note.fontSize || LETTERS.smallest, LETTERS.smallest, LETTERS.largest), '')
      list.append(section)
    }
    if (notes.length === 0) {
      list.append(make('h3', '', t('等待电脑发送提示')))
      list.append(make('p', 'soft', t('请在电脑提示卡右键选择发送给台助')))
    }
    list.scrollTop = 0
  }

  function draw(): void {
    const { t, shown } = page
    const { assistant, preferences, overlay, frame } = page.view
    const delivery = assistant.state?.cue ?? null
    const id = delivery?.deliveryId ?? ''
    // Without any state, `last` has to stay null, or the first delivery after loading would pass
    // for news.
    if (assistant.state) receive(id)
    const isOpen = shown === 'assistant'
    const hasNotes = notesOf(delivery).length > 0
    // Cues count as viewed when they can really be seen: view open, page visible, nothing lying
    // over it.
    if (hasNotes && isOpen && !document.hidden && overlay === null && viewed !== id) {
      viewed = id
      keptInTab.write(viewedKey, id)
    }
    const isUnread = hasNotes && viewed !== id
    view.hidden = !isOpen
    cueButton.hidden = !assistant.isSupported
    setFlag(cueButton, 'unread', isUnread)
    setAttribute(cueButton, 'aria-pressed', isOpen)
    setAttribute(cueButton, 'aria-label', isUnread ? `${t('提示卡')} · ${t('新消息')}` : t('提示卡'))

    setText(find('#assistant-name'), preferences.assistantName.trim() || t('设置台助称呼'))
    setText(find('#assistant-title'), frame?.title || t('演出就绪'))
    setText(find('#assistant-state'), t(playState(page.view)))
    drawCues(id)

    const isFresh = isAssistantFresh(page.view, performance.now())
    // The computer's receipt carries the client id, so the confirmation is still shown after a
    // reload, when `confirmed` is empty again.
    const hasReceipt = assistant.state?.acknowledgements.some((one) => one.clientId === clientId) === true
    const isConfirmed = delivery !== null && (hasReceipt || confirmed === id)
    const isSending = delivery !== null && sending?.id === id
    confirm.disabled = !delivery || !isFresh || isSending || isConfirmed
    setFlag(confirm, 'confirmed', isConfirmed)
    setText(confirm, t(isSending ? '正在确认…' : isConfirmed ? '已确认收到' : '收到'))
    if (error === NO_NAME && preferences.assistantName.trim()) error = ''
    // The first that applies wins. Lost contact comes before a confirmation, and an error before
    // the usual hint.
    const feedback =
      delivery && !isFresh
        ? '连接中断，恢复后可确认'
        : isConfirmed
          ? '电脑已收到你的确认'
          : error || '确认后，控台将看到你的回应'
    setText(find('#assistant-feedback'), t(feedback))
  }

  page.draw(draw)
  // While the monitor is shown, changes of the page record alone redraw this part.
  return ({ remaining }) => {
    if (page.shown !== 'assistant') return
    setText(find('#assistant-remaining'), clockParts(remaining).whole)
    // A connection that falls silent tells nobody: its age does.
    draw()
  }
}

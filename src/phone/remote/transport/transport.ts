import { playbackSeconds } from '#shared/audio/playback-rate'
import { formatTime } from '#shared/text/time'
import { find, setText } from '../../common/dom'
import { type Commands, failed } from '../commands'
import { enable } from '../controls'
import { playingLabel, type RemotePage, type RemoteView } from '../page'
import type { HeldState } from '../state'
import { takeEveryPress } from './any-finger'

/** Minutes and seconds as the listener counts them. */
export const clock = (seconds: number, rate: number): string =>
  formatTime(Math.max(0, playbackSeconds(seconds || 0, rate)))

export const trackName = ({ tracks }: HeldState, id: string): string =>
  tracks.find((track) => track.id === id)?.name ?? ''

type ButtonCommand = 'play' | 'pause' | 'stop' | 'stopEsc' | 'next' | 'previous'

const NOTHING_CHOSEN = '请先选择一首 READY 曲目'
/** Nobody reads what has just changed, let alone holds back his finger. */
const GLANCE_MS = 300

/** What plays, with its buttons; those of the prompter's console are the same. */
export function createTransport(page: RemotePage, commands: Commands): void {
  const [label, title, selected] = [find('#now-label'), find('#now-title'), find('#now-selected')]
  const buttons = Array.from(document.querySelectorAll<HTMLButtonElement>('[data-command]'))

  /** The card that stands here, the one before it, and when they changed places. */
  let shown = { id: '', before: '', at: 0 }
  const seen = () => (performance.now() - shown.at < GLANCE_MS ? shown.before : shown.id)

  function keepShown({ state, settling }: RemoteView): void {
    const id = state?.selectedTrackId ?? ''
    if (id === shown.id) return
    // What was chosen on this phone is known at once.
    const isKnown = settling || shown.id === ''
    shown = { id, before: isKnown ? id : seen(), at: performance.now() }
  }

  /** Means the card that could be read here: somebody else may have selected another one in the last moment. */
  function play(): void {
    const { state, tapped } = page.view
    const meant = state?.tracks.find(({ id }) => id === (tapped || seen()))
    if (meant) void commands.send({ type: 'play', trackId: meant.id })
    else if (state?.playingTrackId) void commands.send({ type: 'play' })
    else page.set({ message: failed(new Error(NOTHING_CHOSEN)) })
  }

  for (const button of buttons) {
    const type = button.dataset.command as ButtonCommand
    takeEveryPress(button)
    button.addEventListener('click', () => {
      if (type === 'play') play()
      else void commands.send({ type })
    })
  }

  page.draw(() => {
    const { t } = page
    const { state } = page.view
    keepShown(page.view)
    const hasTracks = state !== null && state.tracks.length > 0
    const isCurrent = state !== null && state.playingTrackId !== ''
    const { sending, settling, tapped } = page.view
    for (const button of buttons) {
      const type = button.dataset.command as ButtonCommand
      if (type === 'stop' || type === 'stopEsc') enable(button, page, hasTracks || isCurrent, false)
      else if (type === 'pause') enable(button, page, hasTracks || isCurrent)
      else enable(button, page, hasTracks, (sending || settling) && !(type === 'play' && tapped))
    }
    // Without a card there is nothing to count, and the words need the room.
    find('.now-clock').hidden = !state
    if (!state) {
      setText(label, t('已选曲目'))
      setText(title, t('等待电脑播放器'))
      setText(selected, t('请在电脑导入演出曲目'))
      return
    }
    const chosen = trackName(state, state.selectedTrackId)
    setText(label, t(playingLabel(page.view, isCurrent ? '当前曲目 · 已暂停' : '已选曲目')))
    setText(title, trackName(state, state.playingTrackId) || state.playingName || chosen || t('等待选曲'))
    setText(selected, chosen ? t('已选：{0}', chosen) : t('请点选上方曲目'))
  })
}

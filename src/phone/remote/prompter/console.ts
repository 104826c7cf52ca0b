import type { NavigationTarget } from '#shared/remote/records'
import { find, setAttribute, setFlag, setText } from '../../common/dom'
import type { Commands } from '../commands'
import { failureText } from '../language'
import { CONNECTIONS, isConnected, isFree, playingLabel, type RemotePage } from '../page'
import { bindGesture } from '../transport/gesture'
import { pressFeedback } from '../transport/press-feedback'
import { clock, trackName } from '../transport/transport'
import { createSwipe, type Direction } from './swipe'

const NAMES = { next: '下一首', previous: '上一首' }
const ENDS = { next: '已到末尾', previous: '已到开头' }

/** What a swipe would fire, as source texts; a card's name stands for itself. */
function describeTarget(direction: Direction, target: NavigationTarget | undefined) {
  const name = target?.name.trim() ?? ''
  switch (target?.state) {
    case 'blocked':
      return { text: '请从电脑操作', isName: false, status: '', isMuted: true }
    case 'end':
      return { text: ENDS[direction], isName: false, status: '', isMuted: true }
    case 'ready':
    case 'unready':
      if (!name) break
      return {
        text: name,
        isName: true,
        status: target.state === 'unready' ? '尚未就绪' : '',
        isMuted: false,
      }
    case 'empty':
      break
    default:
      // An older computer doesn't tell, and the phone never guesses from its own filters.
      return { text: NAMES[direction], isName: false, status: '', isMuted: false }
  }
  return { text: '暂无曲目', isName: false, status: '', isMuted: true }
}

/** The prompter's transport: the pad that is swiped, between two columns of buttons. */
export function createConsole(page: RemotePage, commands: Commands): void {
  const panel = find('#console')
  const toggle = find('#console-button')
  const pad = find('#pad')
  const status = find('#pad-status')
  const [label, title, time] = Array.from(find('.current', pad).children)
  let shownDirection: Direction | null = null

  const gesture = createSwipe({
    ready: () => isReady(),
    context: () => page.view.state?.projectId ?? '',
    height: () => pad.clientHeight,
    now: () => performance.now(),
    paint(offset, direction) {
      pad.style.setProperty('--offset', `${offset}px`)
      setFlag(pad, 'direction', direction ?? '')
      shownDirection = direction
      paintStatus()
    },
    commit(direction) {
      pressFeedback(pad)
      void commands.send({ type: direction })
    },
  })
  bindGesture(pad, gesture)

  const isShown = () => page.view.mode === 'prompt' && page.view.consoleOpen
  const isReady = () =>
    isShown() && isFree(page.view) && !page.view.settling && (page.view.state?.tracks.length ?? 0) > 0

  pad.addEventListener('keydown', (event) => {
    const direction = { ArrowUp: 'next' as const, ArrowDown: 'previous' as const }[event.key]
    if (!direction || event.repeat || !isShown()) return
    event.preventDefault()
    void commands.send({ type: direction })
  })
  toggle.addEventListener('click', () => {
    gesture.cancel()
    const consoleOpen = !page.view.consoleOpen
    page.set({ consoleOpen, ...(!consoleOpen && { volumeSide: null }) })
  })

  const targetOf = (direction: Direction) => {
    const { text, isName, ...rest } = describeTarget(direction, page.view.state?.navigation?.[direction])
    return { ...rest, text: isName ? text : page.t(text) }
  }
  /** Why a swipe fires nothing, or fired nothing: the line that tells it elsewhere is out of sight here. */
  const obstacle = () => {
    const { t, view } = page
    if (!isConnected(view)) return t(CONNECTIONS[view.connection])
    return view.message.failure === undefined ? '' : failureText(t, view.message.failure)
  }
  const paintStatus = () => {
    const why = shownDirection ? '' : obstacle()
    setFlag(status, 'error', why !== '')
    setText(status, shownDirection ? targetOf(shownDirection).text : why || page.t('滑动切歌'))
  }

  page.draw(() => {
    const { t, view } = page
    const { state, mode, consoleOpen } = view
    panel.hidden = !isShown()
    toggle.hidden = mode !== 'prompt'
    setAttribute(toggle, 'aria-expanded', consoleOpen)
    setText(toggle, `${t(consoleOpen ? '收起控制区，查看歌单' : '展开控制区')} ${consoleOpen ? '⌄' : '⌃'}`)
    setFlag(document.body, 'console', isShown())
    if (!isShown() || view.settingsOpen) gesture.cancel()

    const isCurrent = state !== null && (state.playingTrackId !== '' || state.isPlaying)
    const playing = state && isCurrent ? trackName(state, state.playingTrackId) || state.playingName : ''
    setText(label!, t(playingLabel(view, isCurrent ? '已暂停' : '等待播放')))
    setText(title!, playing || t('等待播放'))
    setAttribute(title!, 'title', playing)
    setText(time!, clock(state?.position ?? 0, state?.rate ?? 1))

    const targets = { next: targetOf('next'), previous: targetOf('previous') }
    for (const direction of ['next', 'previous'] as const) {
      const element = find(`[data-direction="${direction}"]`, pad)
      const { text, status: state, isMuted } = targets[direction]
      setText(find('b', element), text)
      setAttribute(find('b', element), 'title', text)
      setText(find('i', element), t(state))
      setFlag(element, 'muted', isMuted)
    }
    const names = t('上滑：{0}；下滑：{1}', targets.next.text, targets.previous.text)
    setAttribute(pad, 'aria-label', state ? names : t('上滑下一首，下滑上一首'))
    setAttribute(pad, 'aria-disabled', !isConnected(view) || view.sending || !state?.tracks.length)
    paintStatus()
  })
}

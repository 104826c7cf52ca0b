import { find, setFlag, setText } from '../../common/dom'
import { isAssistantFresh } from '../assistant/state'
import type { DisplayPage } from '../page'
import type { Painter } from './loop'

const STATUS = { live: '已连接', lost: '连接中断', refused: '连接中断', waiting: '正在连接…' }
const NOTES = {
  live: '只读看板 · 声音从电脑输出',
  lost: '连接暂时中断，电脑播放不受影响。',
  refused: '请重新扫描电脑上的看板二维码。',
  waiting: '等待电脑发送看板画面…',
}

/** Whether the display can be trusted, in the bar and in the note at the foot. */
export function statusPainter(page: DisplayPage, noteOfFullScreen: () => string): Painter {
  const [status, note] = [find('#status'), find('#note')]
  return ({ isFresh, time, frame }) => {
    const { view, t } = page
    const without = frame ? 'lost' : 'waiting'
    const isConnected = page.shown === 'assistant' ? isAssistantFresh(view, time) : isFresh
    const state = view.isRefused ? 'refused' : isConnected ? 'live' : without
    setText(status, t(STATUS[state]))
    setFlag(status, 'state', state)
    // Cues may still arrive while the picture of the show is old.
    const picture = view.isRefused ? 'refused' : isFresh ? 'live' : without
    setText(note, t(noteOfFullScreen() || NOTES[picture]))
    setFlag(note, 'state', picture)
  }
}

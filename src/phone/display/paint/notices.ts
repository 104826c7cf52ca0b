import type { MonitorNotice } from '#shared/stage/notice'
import { find, setFlag, setText } from '../../common/dom'
import { activeNotice } from '../../common/monitor-math'
import { createLocalDisplay, displayText, type NoticeComposer } from '../../common/notices/notices'
import { fitNotice } from '../fit'
import { type DisplayPage, isOnline } from '../page'
import type { Painter } from './loop'

/** The notice of the show: over the waveform, and above the lyrics. */
export function noticePainter(page: DisplayPage, composer: NoticeComposer): Painter {
  const local = createLocalDisplay()
  const boxes = Array.from(document.querySelectorAll<HTMLElement>('.notice'))
  const large = find('#notice-text')
  let active: MonitorNotice | null = null
  let shown = ''

  function paint(): void {
    const notice = local.visible(active)
    const key = notice ? displayText(notice) : ''
    if (key === shown) return
    shown = key
    for (const box of boxes) {
      setText(find('.notice-words', box), key)
      box.hidden = notice === null
    }
    setFlag(find('#page'), 'notice', notice !== null)
    if (notice) requestAnimationFrame(() => fitNotice(large))
  }
  for (const box of boxes) {
    find('button', box).addEventListener('click', () => {
      local.dismiss(active?.id ?? '')
      paint()
    })
  }
  if (typeof ResizeObserver === 'function') new ResizeObserver(() => fitNotice(large)).observe(large)

  return ({ frame, age }) => {
    active = frame && activeNotice(frame, age)
    composer.update({
      canSendNotice: page.view.canSendNotice,
      online: isOnline(page.view),
      activeNotice: active,
    })
    paint()
  }
}

import { find, setAttribute } from '../common/dom'
import type { DisplayPage } from './page'

/** So long the note says that there is none, before the connection has it back. */
const TOLD_MS = 5000

interface Prefixed {
  webkitFullscreenElement?: Element | null
  webkitExitFullscreen?(): void
}

/** The button that gives the display the whole screen, and what the note says where a browser has none. */
export function createFullScreen(page: DisplayPage): { readonly note: string } {
  const button = find('#full-screen-button')
  const screen = document as Document & Prefixed
  const root = document.documentElement as HTMLElement & { webkitRequestFullscreen?(): void }
  const isFull = () => (document.fullscreenElement ?? screen.webkitFullscreenElement ?? null) !== null
  let note = ''

  async function toggle(): Promise<void> {
    const enter = root.requestFullscreen ?? root.webkitRequestFullscreen
    const leave = document.exitFullscreen ?? screen.webkitExitFullscreen
    if (!enter) {
      note = '手机浏览器暂不支持全屏，可横屏观看。'
      setTimeout(() => {
        note = ''
      }, TOLD_MS)
      return
    }
    try {
      if (isFull()) await leave?.call(document)
      else await enter.call(root)
    } catch {
      // The browser has said no, and shows why.
    }
    paint()
  }

  function paint(): void {
    const label = page.t(isFull() ? '退出全屏' : '全屏')
    setAttribute(button, 'aria-pressed', isFull())
    setAttribute(button, 'aria-label', label)
    setAttribute(button, 'title', label)
  }
  button.addEventListener('click', () => void toggle())
  for (const event of ['fullscreenchange', 'webkitfullscreenchange']) document.addEventListener(event, paint)
  page.draw(paint)
  return {
    get note() {
      return note
    },
  }
}

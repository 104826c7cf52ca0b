import { find, setAttribute, setText } from '../common/dom'
import { keepMode } from './mode'
import type { Mode, RemotePage } from './page'

/** The popover with the page's two modes. */
export function createSettings(page: RemotePage): void {
  const [popover, button] = [find('#settings'), find<HTMLButtonElement>('#settings-button')]
  const modes = Array.from(popover.querySelectorAll<HTMLButtonElement>('[data-mode]'))

  function close(): void {
    if (!page.view.settingsOpen) return
    page.set({ settingsOpen: false })
    button.focus({ preventScroll: true })
  }

  button.addEventListener('click', () => {
    if (page.view.settingsOpen) close()
    else page.set({ settingsOpen: true, volumeSide: null })
  })
  find('.close', popover).addEventListener('click', close)
  for (const choice of modes) {
    choice.addEventListener('click', () => {
      const mode = choice.dataset.mode as Mode
      keepMode(mode)
      page.set({ mode, consoleOpen: false, volumeSide: null })
      close()
    })
  }
  document.addEventListener('pointerdown', ({ target }) => {
    const isInside = [popover, button].some((element) => element.contains(target as Node))
    if (!isInside) page.set({ settingsOpen: false })
  })
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && close())

  page.draw(() => {
    const { mode, settingsOpen } = page.view
    popover.hidden = !settingsOpen
    setAttribute(button, 'aria-expanded', settingsOpen)
    setText(find('#mode-name'), page.t(mode === 'prompt' ? '提词模式' : '音乐遥控'))
    for (const choice of modes) setAttribute(choice, 'aria-pressed', choice.dataset.mode === mode)
  })
}

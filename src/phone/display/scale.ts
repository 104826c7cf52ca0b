import { normalizeMonitorScale } from '#shared/stage/monitor-display'
import { find, setAttribute, setFlag, setText } from '../common/dom'
import type { DisplayPage } from './page'

const LOW_WINDOW = 600
const BAR_WIDTH = 720

/** How much larger bar and note are: they grow with the display only where the window has room for it. */
export function chromeScale(scale: number, width: number, height: number): number {
  return height <= LOW_WINDOW ? 1 : Math.min(scale, Math.max(1, width / BAR_WIDTH))
}

/** The size of everything on the display, and the dialog that sets it. */
export function createScale(page: DisplayPage): void {
  const [backdrop, dialog, surface] = [find('#scale-backdrop'), find('#scale'), find('#surface')]
  const slider = find<HTMLInputElement>('#scale-slider')
  const reset = find<HTMLButtonElement>('#scale-reset')
  const settingsButton = find('#settings-button')

  const close = () => page.set({ overlay: null })
  slider.addEventListener('input', () =>
    page.prefer({ displayScale: normalizeMonitorScale(slider.valueAsNumber) }),
  )
  reset.addEventListener('click', () => page.prefer({ displayScale: 100 }))
  find('.close', dialog).addEventListener('click', close)
  find('#scale-button').addEventListener('click', () => page.set({ overlay: 'scale' }))
  backdrop.addEventListener('click', ({ target }) => target === backdrop && close())
  dialog.addEventListener('keydown', (event) => event.key === 'Tab' && keepFocus(event, dialog))

  function apply(): void {
    const { displayScale } = page.view.preferences
    const factor = displayScale / 100
    const chrome = String(chromeScale(factor, innerWidth, innerHeight))
    for (const part of [find('#bar'), find('#foot')]) part.style.setProperty('zoom', chrome)
    // Laid out smaller and then magnified, so that nothing grows out of the screen.
    surface.style.width = surface.style.height = `${100 / factor}%`
    surface.style.transform = factor === 1 ? '' : `scale(${factor})`
  }
  window.addEventListener('resize', apply)

  let wasOpen = false
  page.draw(() => {
    const { preferences, overlay } = page.view
    const { displayScale } = preferences
    apply()
    const text = `${displayScale}%`
    slider.value = String(displayScale)
    slider.style.setProperty('--at', `${((displayScale - 80) / 120) * 100}%`)
    setAttribute(slider, 'aria-valuetext', text)
    setText(find('.scale-value span'), String(displayScale))
    setText(find('.display-scale'), text)
    setFlag(find('#page'), 'displayScale', String(displayScale))
    setFlag(find('#page'), 'scaleLayout', displayScale !== 100)
    reset.disabled = displayScale === 100

    const isOpen = overlay === 'scale'
    backdrop.hidden = !isOpen
    find('#page').toggleAttribute('inert', isOpen)
    if (isOpen === wasOpen) return
    wasOpen = isOpen
    if (isOpen) slider.focus()
    else if (overlay === null) settingsButton.focus()
  })
}

/** Tab goes round in a dialog. */
function keepFocus(event: KeyboardEvent, dialog: HTMLElement): void {
  const controls = Array.from(dialog.querySelectorAll<HTMLElement>('button:enabled, input:enabled'))
  const [first, last] = [controls[0], controls[controls.length - 1]]
  const [from, to] = event.shiftKey ? [first, last] : [last, first]
  if (document.activeElement !== from) return
  event.preventDefault()
  to?.focus()
}

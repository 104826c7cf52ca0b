import { clamp } from '#shared/values'
import { fillSelect, fontSize, paint, selected } from '../common/cue-text'
import { find, setAttribute, setText } from '../common/dom'
import { defaultName } from '../text/translate'
import type { DisplayPage } from './page'

const STEP = 2
const BELOW_BAR = 8
const LOWEST = 160

/** The layer that shows one programme sheet of the show, to be read. */
export function createProgramme(page: DisplayPage): { place(): void } {
  const [layer, backdrop, button] = [
    find('#programme'),
    find('#programme-backdrop'),
    find('#programme-button'),
  ]
  const list = find<HTMLSelectElement>('#programme-list')
  const text = find('#programme-text')
  const sizes = [find<HTMLButtonElement>('#smaller'), find<HTMLButtonElement>('#larger')] as const
  let chosen = ''
  let chosenIn = ''
  let wasOpen = false

  const open = (isOpen: boolean) => page.set({ overlay: isOpen ? 'programme' : null })
  button.addEventListener('click', () => open(page.view.overlay !== 'programme'))
  find('#assistant-programme').addEventListener('click', () => open(true))
  find('.close', layer).addEventListener('click', () => open(false))
  backdrop.addEventListener('click', () => open(false))
  list.addEventListener('change', () => {
    chosen = list.value
    draw()
  })
  sizes.forEach((size, at) => {
    size.addEventListener('click', () => {
      page.prefer({ programFont: fontSize(page.view.preferences.programFont + (at === 0 ? -STEP : STEP)) })
    })
  })

  /** Below the bar, and on a low page over what lies beneath it. */
  function place(): void {
    const root = find('#page').getBoundingClientRect()
    const below = find('#bar').getBoundingClientRect().bottom - root.top + BELOW_BAR
    layer.style.top = `${clamp(below, 0, Math.max(0, root.height - LOWEST))}px`
  }

  function draw(): void {
    const { t, view } = page
    const { frame, overlay, preferences } = view
    const isOpen = overlay === 'programme'
    layer.hidden = backdrop.hidden = !isOpen
    setAttribute(button, 'aria-expanded', isOpen)
    const scope = frame?.programProjectId ?? ''
    if (scope !== chosenIn) {
      chosenIn = scope
      chosen = ''
    }
    if (isOpen) drawSheet()
    if (isOpen === wasOpen) return
    wasOpen = isOpen
    if (isOpen) place()
    else if (overlay === null) button.focus()

    function drawSheet(): void {
      const sheets = (frame?.programs ?? []).filter(({ kind }) => kind === 'program')
      const sheet = selected(sheets, chosen, true)
      chosen = sheet?.id ?? ''
      const count = frame?.programsLeftOut
      const more = count !== undefined && t('另有 {0} 张未列出，请在电脑上查看', count)
      fillSelect(list, sheets, chosen, t('选择节目单'), ({ name }) => name, more)
      setText(find('#programme-show'), defaultName(frame?.programProjectName ?? '', t) || t('演出就绪'))
      const size = preferences.programFont
      setText(find('#programme-size'), String(size))
      sizes[0].disabled = size <= fontSize(0)
      sizes[1].disabled = size >= fontSize(Number.MAX_VALUE)
      const nothing = sheet
        ? '这份节目单暂时是空的。'
        : sheets.length > 0
          ? '请选择要查看的节目单。'
          : '当前演出还没有节目单。'
      paint(text, sheet, size, t(nothing))
    }
  }
  page.draw(draw)
  return { place }
}

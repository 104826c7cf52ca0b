import { normalizeMonitorScale } from '#shared/stage/monitor-display'
import { cutText } from '#shared/text/cut'
import { find, setAttribute, setFlag, setText } from '../common/dom'
import { canVibrate } from './assistant/client'
import type { DisplayPage } from './page'
import type { Preferences } from './preferences'

const MAX_NAME = 32

/** The panel with all choices of this browser. Each takes effect at once. */
export function createSettings(page: DisplayPage): void {
  const panel = find('#settings')
  const button = find('#settings-button')
  const choices = Array.from(panel.querySelectorAll<HTMLSelectElement>('select[data-prefer]'))
  const switches = Array.from(panel.querySelectorAll<HTMLInputElement>('input[data-prefer]'))
  const nameOf = (control: HTMLElement) => control.dataset.prefer as keyof Preferences

  button.addEventListener('click', () => {
    page.set({ overlay: page.view.overlay === 'settings' ? null : 'settings' })
  })
  find('#settings-done').addEventListener('click', () => page.set({ overlay: null }))
  for (const choice of choices) {
    choice.addEventListener('change', () => page.prefer({ [nameOf(choice)]: choice.value }))
  }
  for (const one of switches) {
    one.addEventListener('change', () => page.prefer({ [nameOf(one)]: one.checked }))
  }

  const sliders = [
    {
      input: find<HTMLInputElement>('#lyrics-scale'),
      readout: find('#lyrics-scale-value'),
      reset: find<HTMLButtonElement>('#lyrics-scale-reset'),
      name: 'lyricsFontScale',
      usual: 100,
      read: normalizeMonitorScale,
      write: (value: number) => `${value}%`,
    },
    {
      input: find<HTMLInputElement>('#compensation'),
      readout: find('#compensation-value'),
      reset: find<HTMLButtonElement>('#compensation-reset'),
      name: 'compensation',
      usual: 0,
      read: (value: number) => value,
      write: (value: number) => `${value > 0 ? '+' : ''}${value} ms`,
    },
  ] as const
  for (const { input, reset, name, usual, read } of sliders) {
    input.addEventListener('input', () => page.prefer({ [name]: read(input.valueAsNumber) }))
    reset.addEventListener('click', () => page.prefer({ [name]: usual }))
  }

  const field = nameField(page)
  let wasOpen = false
  page.draw(() => {
    const { preferences, overlay, assistant } = page.view
    const isOpen = overlay === 'settings'
    panel.hidden = !isOpen
    setAttribute(button, 'aria-expanded', isOpen)
    for (const choice of choices) {
      const value = String(preferences[nameOf(choice)])
      if (choice.value !== value) choice.value = value
    }
    for (const one of switches) one.checked = preferences[nameOf(one)] === true
    for (const { input, readout, reset, name, usual, write } of sliders) {
      const value = preferences[name]
      const [low, high] = [Number(input.min), Number(input.max)]
      input.value = String(value)
      input.style.setProperty('--at', `${((value - low) / (high - low)) * 100}%`)
      setText(readout, write(value))
      reset.disabled = value === usual
    }
    // The same word closes a dialog, and has another English there.
    setText(find('option[value="hidden"]', panel), page.language === 'en' ? 'Off' : '关闭')
    find('#assistant-settings').hidden = !assistant.isSupported
    find('#vibrate-setting').hidden = !canVibrate()
    if (field !== document.activeElement) field.value = preferences.assistantName
    setFlag(find('#page'), 'settings', isOpen)
    if (isOpen === wasOpen) return
    wasOpen = isOpen
    if (isOpen) find('#settings-done').focus()
    else field.blur()
  })
}

/** The name under which cues are confirmed. It is not read before an input method has finished a word. */
function nameField(page: DisplayPage): HTMLInputElement {
  const field = find<HTMLInputElement>('#name-field')
  const panel = find('#settings')
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a name has none of them
  const read = () => cutText(field.value.replace(/[\u0000-\u001f\u007f]/g, ''), MAX_NAME)
  const take = () => page.prefer({ assistantName: read() })
  field.addEventListener('input', (event) => {
    if (!(event as InputEvent).isComposing) take()
  })
  field.addEventListener('compositionend', take)
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.isComposing) page.set({ overlay: null })
  })
  window.visualViewport?.addEventListener('resize', () => {
    if (document.activeElement === field && !panel.hidden) field.scrollIntoView({ block: 'nearest' })
  })
  return field
}

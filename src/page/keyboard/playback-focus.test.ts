// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installPlaybackFocusHandoff, playbackTargetForEvent } from './playback-focus'

let stop: () => void
let button: HTMLButtonElement
beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div class="stage-command-row"><button></button></div>'
  button = document.querySelector('button')!
  stop = installPlaybackFocusHandoff(document)
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

function click(control: HTMLElement = button): void {
  const pointer = { pointerId: 1, isPrimary: true, button: 0 }
  const send = (type: string, fields: object) =>
    control.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), fields))
  send('pointerdown', pointer)
  control.focus()
  send('pointerup', pointer)
  send('click', { detail: 1 })
}

function targetOf(key: string): EventTarget | null {
  let target: EventTarget | null = null
  const read = (event: KeyboardEvent) => {
    target = playbackTargetForEvent(event, document)
  }
  window.addEventListener('keydown', read, { capture: true, once: true })
  button.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  return target
}

it('gives the keys back once the click has been handled', async () => {
  click()
  expect(document.activeElement).toBe(button)
  await vi.runAllTimersAsync()
  expect(document.activeElement).toBe(document.body)
})

it('gives back a key that comes even before that, but not Tab', () => {
  click()
  expect(targetOf('Tab')).toBe(button)
  click()
  expect([targetOf('PageDown'), document.activeElement]).toEqual([document.body, document.body])
})

it('leaves a list the focus until its choice has been handled', async () => {
  button.insertAdjacentHTML('afterend', '<select><option>1</option></select>')
  const list = document.querySelector('select')!
  const isOpen = vi.spyOn(list, 'matches').mockImplementation((selector) => selector.includes(':open'))
  click(list)
  for (const type of ['input', 'change']) {
    list.dispatchEvent(new Event(type, { bubbles: true }))
    // The browser lets these run before the page's own listeners hear of the event.
    await Promise.resolve()
    expect(document.activeElement).toBe(list)
  }
  isOpen.mockRestore()
  await vi.runAllTimersAsync()
  expect(document.activeElement).toBe(document.body)
})

it('gives the keys back when Enter closes a list that the pointer opened', async () => {
  button.setAttribute('aria-haspopup', 'listbox')
  click()
  document.body.insertAdjacentHTML('beforeend', '<div role="listbox"></div>')
  const enter = () => {
    button.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }))
    return vi.runAllTimersAsync()
  }
  await enter()
  expect(document.activeElement).toBe(button)
  document.querySelector('[role="listbox"]')!.remove()
  await enter()
  expect(document.activeElement).toBe(document.body)
})

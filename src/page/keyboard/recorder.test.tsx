// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ShortcutTarget } from '#shared/keyboard/assignment'
import { ShortcutCaptureButton } from '../controls/capture-button'
import { ShortcutFeedback } from '../controls/shortcut-feedback'
import { useShortcutRecorder } from './use-shortcut-recorder'

const target: ShortcutTarget = { kind: 'track', trackId: 'opening' }
let assigned: string[]
let page: HTMLElement
let root: ReturnType<typeof createRoot>

function Recorder() {
  const { button, feedback } = useShortcutRecorder(target, (_, chord) => {
    assigned.push(chord)
    const ok = chord !== 'KeyX'
    return { ok, message: ok ? '快捷键已更新' : '曲目已不存在，请重新选择。' }
  })
  return (
    <>
      <ShortcutCaptureButton {...button} value="Mod+KeyA" platform="darwin" label="开场" />
      <ShortcutFeedback {...feedback} />
    </>
  )
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  assigned = []
  page = document.body.appendChild(document.createElement('div'))
  root = createRoot(page)
  act(() => root.render(<Recorder />))
})
afterEach(() => {
  act(() => root.unmount())
  page.remove()
  vi.unstubAllGlobals()
})

const button = () => page.querySelector('button')!
const waits = () => button().dataset.shortcutCapture === 'true'
const told = () => page.querySelector('p')!.textContent
const click = () => act(() => button().click())
/** Answers whether the page got the key as well. */
function press(key: string, fields: KeyboardEventInit = {}): boolean {
  const event = new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true, ...fields })
  act(() => void button().dispatchEvent(event))
  return !event.defaultPrevented
}

it('names the key that is known, and takes none before it is asked to', () => {
  expect(button().getAttribute('aria-label')).toBe('开场：⌘A，点击更换')
  expect([...page.querySelectorAll('kbd')].map((cap) => cap.textContent)).toEqual(['⌘', 'A'])
  expect(press('F5')).toBe(true)
  expect(assigned).toEqual([])
})

it('waits for a key that can be taken', () => {
  click()
  expect(press('Shift')).toBe(false)
  press('ArrowLeft')
  expect(told()).toBe('! 此按键已用于选择曲目，请使用其他按键或组合键。')
  press('KeyX')
  expect(told()).toBe('! 曲目已不存在，请重新选择。')
  press('F5', { repeat: true })
  expect([waits(), assigned]).toEqual([true, ['KeyX']])
  press('F5')
  expect([waits(), assigned, told()]).toEqual([false, ['KeyX', 'F5'], '✓ 快捷键已更新'])
})

it('gives up with Escape, and lets Tab go on', () => {
  click()
  expect(press('Escape')).toBe(false)
  expect(waits()).toBe(false)
  click()
  expect(press('Tab')).toBe(true)
  expect([waits(), assigned]).toEqual([false, []])
})

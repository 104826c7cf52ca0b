// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Phrase } from '#shared/editing/quick-phrases'
import { CueQuickPhrases } from './cue-quick-phrases'
import {
  getCueQuickPhrases,
  saveCueQuickPhrases,
  setCueQuickPhrasesFollowing,
  setCueQuickPhrasesOverlay,
} from './store'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const phrase = (kind: Phrase['kind'], text: string) => ({ id: text, text, kind })
const OWN = [phrase('resource', 'A'), phrase('action', 'x'), phrase('resource', 'B'), phrase('action', 'y')]

let root: Root
const inserted = vi.fn()
beforeEach(async () => {
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
  await saveCueQuickPhrases({ phrases: OWN, collapsed: false })
  const none = () => {}
  await act(async () =>
    root.render(<CueQuickPhrases onInsert={inserted} onDragBegin={none} onDragFinish={none} />),
  )
})
afterEach(() => {
  act(() => root.unmount())
  setCueQuickPhrasesFollowing(false)
})

const buttons = (name: string) =>
  Array.from(document.querySelectorAll('button')).filter(
    (button) => button.textContent === name || button.getAttribute('aria-label') === name,
  )
const click = (name: string, at = 0) => act(async () => buttons(name)[at]!.click())
const fields = () => Array.from(document.querySelectorAll('input'))
const write = (field: HTMLInputElement, text: string, composing = false) =>
  act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
    field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: composing }))
  })
const compose = (field: HTMLInputElement, phase: 'start' | 'end') =>
  act(async () => void field.dispatchEvent(new CompositionEvent(`composition${phase}`, { bubbles: true })))

test('a phrase trades places with the next of its kind, and those of the other kind stay', async () => {
  await click('编辑常用词')
  await click('下移')
  await click('保存')
  expect(getCueQuickPhrases().phrases.map(({ text }) => text)).toEqual(['B', 'x', 'A', 'y'])
  await click('A')
  expect(inserted).toHaveBeenLastCalledWith('【A】', 'resource')
})

test('an input method writes as long as it needs to, and the phrase is cut when it has ended', async () => {
  await click('编辑常用词')
  const [field] = fields() as [HTMLInputElement]
  await write(field, 'x'.repeat(25))
  expect(field.value).toHaveLength(20)
  await compose(field, 'start')
  await write(field, 'y'.repeat(25), true)
  expect([field.value.length, buttons('保存')[0]!.disabled]).toEqual([25, true])
  await compose(field, 'end')
  expect([field.value.length, buttons('保存')[0]!.disabled]).toEqual([20, false])
})

test('a refused library stays open for correction; following another computer drops it', async () => {
  await click('编辑常用词')
  await write(fields()[0]!, '')
  await click('保存')
  expect(document.querySelector('[role="status"]')?.textContent).toBe('词条不能为空，请填写或删除空词条。')
  expect(fields()).toHaveLength(4)
  await act(async () => {
    setCueQuickPhrasesFollowing(true)
    setCueQuickPhrasesOverlay([{ id: 'host', text: '主机的', kind: 'action' }])
  })
  expect(fields()).toHaveLength(0)
  expect(buttons('主机的')).toHaveLength(1)
  expect(buttons('编辑常用词')[0]!.disabled).toBe(true)
  expect(getCueQuickPhrases().phrases).toEqual(OWN)
})

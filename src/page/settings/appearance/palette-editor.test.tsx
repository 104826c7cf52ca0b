// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DEFAULT_CARD_COLOR_PRESETS } from '#shared/preferences/ui-preferences'
import { PaletteEditor } from './palette-editor'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let written: string[][]
let root: ReturnType<typeof createRoot>

function Palette() {
  const [colors, setColors] = useState<readonly string[]>(DEFAULT_CARD_COLOR_PRESETS)
  return (
    <PaletteEditor
      title="卡片颜色"
      detail=""
      colors={colors}
      defaults={DEFAULT_CARD_COLOR_PRESETS}
      onChange={(next) => {
        written.push(next)
        setColors(next)
      }}
    />
  )
}
beforeEach(() => {
  written = []
  root = createRoot(document.body)
  act(() => root.render(<Palette />))
})
afterEach(() => act(() => root.unmount()))

const find = <T extends Element>(selector: string) => document.querySelector<T>(selector)!
function fill(selector: string, value: string): void {
  const input = find<HTMLInputElement>(selector)
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, value)
  act(() => void input.dispatchEvent(new Event('input', { bubbles: true })))
}
const send = (selector: string, event: Event) => act(() => void find(selector).dispatchEvent(event))
const first = () => written.map(([color]) => color)

test('the slider writes when it is let go, and a colour comes back from black', () => {
  const letGo = () => send('.slider', new Event('pointerup', { bubbles: true }))
  fill('.slider', '20')
  fill('.slider', '0')
  expect(find('.swatch').getAttribute('aria-label')).toContain('#000000')
  expect(first()).toEqual([])
  letGo()
  letGo()
  fill('.slider', '50')
  send('.slider', new KeyboardEvent('keyup', { key: 'ArrowRight', bubbles: true }))
  const [black, red] = first()
  expect([black, first().length]).toEqual(['#000000', 2])
  expect(red).toMatch(/^#B[0-9A-F]4[0-9A-F]4/)
})

test('a typed colour counts when it is one', () => {
  const enter = () => send('.field', new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  fill('.field', '12345')
  enter()
  expect([find('.field').getAttribute('aria-invalid'), first()]).toEqual(['true', []])
  fill('.field', '7a8050')
  enter()
  expect(first()).toEqual(['#7A8050'])
})

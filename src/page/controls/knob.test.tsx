// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clampControl } from './control-value'
import { Knob } from './knob'

let root: Root
const changes = vi.fn<(value: number) => void>()
let frames: (() => void)[]

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  frames = []
  vi.spyOn(window, 'requestAnimationFrame').mockImplementation((run) => frames.push(() => run(0)))
  vi.spyOn(window, 'cancelAnimationFrame').mockImplementation((id) => void delete frames[id - 1])
  Element.prototype.setPointerCapture = () => {}
  changes.mockClear()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  act(() => root.unmount())
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function Held({ start, ...rest }: { start: number } & Partial<Parameters<typeof Knob>[0]>) {
  const [value, setValue] = useState(start)
  const range = { min: -12, max: 12, step: 0.1, defaultValue: 0, unit: 'dB' }
  const change = (next: number) => {
    changes(next)
    setValue(next)
  }
  return <Knob label="gain" caption="" {...range} {...rest} value={value} onChange={change} />
}
const draw = (start: number, patch = {}) =>
  act(async () => root.render(<Held key={JSON.stringify(patch)} start={start} {...patch} />))
const dial = () => document.querySelector<HTMLElement>('[role=slider]')!
const field = () => document.querySelector('input')!
const drawFrame = () => act(async () => frames.splice(0).forEach((run) => void run?.()))

const point = (type: string, clientX: number, clientY: number, more = {}) =>
  act(async () => {
    const event = new MouseEvent(type, { bubbles: true, clientX, clientY, ...more })
    dial().dispatchEvent(Object.assign(event, { pointerId: 1 }))
  })
const key = (target: Element, name: string, more = {}) =>
  act(async () => {
    target.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }),
    )
  })
const type = (text: string) =>
  act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field(), text)
    field().dispatchEvent(new Event('input', { bubbles: true }))
  })

test.each([
  [[25, 10, 1000, 10], 30],
  [[-2.25, -12, 12, 0.5], -2],
  [[7.26, 0, 18, 0.1], 7.3],
  [[2.55, 0, 18, 0.1], 2.6],
  [[25, 0, 18, 0.1], 18],
  [[Number.NaN, -60, 0], -60],
  [[Number.POSITIVE_INFINITY, -60, 0], -60],
] as const)('%j snaps to %d', (given, expected) => {
  expect(clampControl(...(given as [number, number, number]))).toBe(expected)
})

test('a drag follows the pointer, once for each frame and once more at its end', async () => {
  await draw(0)
  await point('pointerdown', 50, 100)
  await point('pointermove', 50, 55)
  await point('pointermove', 50, 10)
  expect(changes.mock.calls).toEqual([])
  await drawFrame()
  expect(changes.mock.calls).toEqual([[12]])
  await point('pointermove', 50, 100, { shiftKey: true })
  await point('pointerup', 50, 100)
  expect(changes.mock.lastCall).toEqual([10.2])
  await drawFrame()
  expect(changes).toHaveBeenCalledTimes(2)
  await act(async () => dial().dispatchEvent(new MouseEvent('dblclick', { bubbles: true })))
  await point('pointerdown', 0, 0)
  await point('pointermove', 100, 0)
  await drawFrame()
  expect(changes.mock.lastCall).toEqual([4.7])
})

test('keys turn it by one step or ten, along the value even where the scale is logarithmic', async () => {
  await draw(1000, { min: 20, max: 20000, step: 1, scale: 'log' })
  await key(dial(), 'ArrowUp')
  await key(dial(), 'PageUp')
  await key(dial(), 'PageUp', { shiftKey: true })
  await key(dial(), 'Home')
  await key(dial(), 'End')
  await key(dial(), 'a')
  expect(changes.mock.calls.flat()).toEqual([1001, 1011, 1012, 20, 20000])
})

test('a typed value counts when the field is left, unless it is no number or Escape threw it away', async () => {
  await draw(0.706)
  const enter = async (text: string, last: string) => {
    changes.mockClear()
    await act(async () => field().focus())
    await type(text)
    await key(field(), last)
    return [changes.mock.calls.flat(), field().value]
  }
  expect(await enter('15', 'Enter')).toEqual([[12], '12'])
  expect(await enter('abc', 'Enter')).toEqual([[], '12'])
  expect(await enter('', 'Enter')).toEqual([[], '12'])
  expect(await enter('3', 'Escape')).toEqual([[], '12'])
  expect(await enter('11.95', 'ArrowUp')).toEqual([[12], '12'])
  expect(await enter('', 'ArrowDown')).toEqual([[11.9], '11.9'])
})

test('a field that is entered and left changes nothing, however its value is rounded', async () => {
  await draw(0.706, { min: 0.1, step: 0.01 })
  await act(async () => field().focus())
  await act(async () => field().blur())
  expect(changes.mock.calls).toEqual([])
})

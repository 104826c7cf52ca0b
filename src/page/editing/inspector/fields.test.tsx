// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { cueInputValue, parseCueInput } from './cue-time'
import { CueTimeInput } from './time-field'
import { useCardText } from './use-card-text'
import { wheelSteps } from './wheel-steps'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: Root
let committed: unknown[]
beforeEach(() => {
  committed = []
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
})
afterEach(() => act(() => root.unmount()))

const field = () => document.querySelector('input')!
const send = (type: string, fields: object = {}) =>
  act(() => void field().dispatchEvent(Object.assign(new Event(type, { bubbles: true }), fields)))
const focus = () => act(() => field().focus())
const leave = () => act(() => field().blur())
const press = (key: string) =>
  act(() => void field().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
/** What the browser has put into the field. */
function type(text: string, fields: object = {}): void {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field(), text)
  send('input', fields)
}

it.each([
  ['1:5', 65],
  ['01：05.5', 65.5],
  [' 2 : 3 ', 123],
  ['120:00', 7200],
])('reads "%s" as %s seconds', (text, seconds) => expect(parseCueInput(text)).toBe(seconds))

it.each(['1:60', '90', '1:5.25', '1000:00', '-1:00', ''])('reads no time in "%s"', (text) =>
  expect(parseCueInput(text)).toBeUndefined(),
)

it('shows whole seconds', () => {
  expect([59.5, 3600, 6000, -3, Number.NaN].map(cueInputValue)).toEqual([
    '01:00',
    '60:00',
    '100:00',
    '00:00',
    '00:00',
  ])
})

it('a time field changes its point only when another time was typed', () => {
  const draw = () => (
    <CueTimeInput
      label="in"
      seconds={12.4}
      disabled={false}
      onCommit={(seconds) => committed.push(seconds)}
    />
  )
  act(() => root.render(draw()))
  focus()
  leave()
  focus()
  type('0:15')
  press('Escape')
  focus()
  type('nonsense')
  leave()
  expect([committed, field().value]).toEqual([[], '00:12'])
  focus()
  type('0:15')
  press('Enter')
  expect(committed).toEqual([15])
  expect(document.activeElement).toBe(document.body)
})

function Name({ title, name = '' }: { title?: string; name?: string }) {
  const [value, setValue] = useState(name)
  const commit = (text: string) => {
    committed.push(text)
    setValue(text)
  }
  return <input {...useCardText({ value, suggestion: title, bounded: (text) => text.slice(0, 5), commit })} />
}

it('every keystroke counts, and no more than fits', () => {
  act(() => root.render(<Name />))
  focus()
  for (const text of ['a', 'ab', 'abcdefg']) type(text)
  expect([committed, field().value]).toEqual([['a', 'ab', 'abcde'], 'abcde'])
})

it('the unfinished syllables of an input method never reach the card, and its text does so once', () => {
  act(() => root.render(<Name name="a" />))
  focus()
  send('compositionstart')
  press('Enter')
  for (const text of ['an', 'ani']) type(text, { isComposing: true })
  expect([committed, field().value]).toEqual([[], 'ani'])
  type('a你', { isComposing: true })
  send('compositionend')
  type('a你')
  expect([committed, field().value]).toEqual([['a你'], 'a你'])
  type('a你b')
  expect(committed).toEqual(['a你', 'a你b'])
  press('Enter')
  expect(document.activeElement).toBe(document.body)
})

it('the suggested title becomes a name only when it is changed', () => {
  act(() => root.render(<Name title="Song" />))
  focus()
  expect(field().value).toBe('Song')
  send('compositionstart')
  send('compositionend')
  leave()
  expect([committed, field().value]).toEqual([[], ''])
  focus()
  type('Song2')
  type('')
  leave()
  focus()
  expect([committed, field().value]).toEqual([['Song2', ''], ''])
})

it('a wheel steps by what it has turned, once for each event at most', () => {
  const steps: number[] = []
  const turn = wheelSteps((step) => steps.push(step))
  const wheel = (deltaY: number, timeStamp: number, more: object = {}) => {
    const event = Object.assign(new WheelEvent('wheel', { deltaY, cancelable: true, ...more }))
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    turn(event)
    return event.defaultPrevented
  }
  for (let at = 0; at < 5; at += 1) wheel(4, at)
  expect(steps.splice(0)).toEqual([1, 1])
  wheel(-120, 10)
  wheel(3, 20, { deltaMode: WheelEvent.DOM_DELTA_LINE })
  expect(steps.splice(0)).toEqual([-1, 1])
  wheel(9, 30)
  wheel(9, 300)
  wheel(-9, 310)
  expect(steps).toEqual([])
  expect([wheel(50, 320, { ctrlKey: true }), wheel(50, 330)]).toEqual([false, true])
})

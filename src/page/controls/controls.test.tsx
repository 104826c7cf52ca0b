// @vitest-environment jsdom
import { readFileSync } from 'node:fs'
import { act, type ReactNode, useRef, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installPlaybackFocusHandoff } from '../keyboard/playback-focus'
import { ESCAPE_DISMISS } from '../marks'
import { ICON_NAMES } from './icon'
import { MenuSelect } from './menu-select'
import { Slider } from './slider'
import { placeBeside } from './surfaces/clamp-to-window'
import { Dialog } from './surfaces/dialog'
import { Popover } from './surfaces/popover'
import { useDismiss } from './surfaces/use-dismiss'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: Root
beforeEach(() => {
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
})
afterEach(() => act(() => root.unmount()))

const draw = (node: ReactNode) => act(async () => root.render(node))
const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!
const send = (target: EventTarget, event: Event) => act(async () => void target.dispatchEvent(event))
const key = (name: string) => new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true })

test('every icon name has a drawing', () => {
  const sprite = readFileSync('src/page/controls/icons.svg', 'utf8')
  expect(Array.from(sprite.matchAll(/id="icon-([\w-]+)"/g), ([, name]) => name)).toEqual([...ICON_NAMES])
})

test('what floats goes above its anchor where there is no room below', () => {
  const window = { width: 400, height: 300 }
  const size = { width: 100, height: 80 }
  expect(placeBeside({ x: 350, y: 20, width: 40, height: 20 }, size, window)).toEqual({ x: 292, y: 44 })
  expect(placeBeside({ x: 20, y: 250, width: 40, height: 20 }, size, window)).toEqual({ x: 20, y: 166 })
})

test('a menu select chooses with the arrow keys around both ends and opens its list', async () => {
  const options = [1, 2, 3, 4].map((value) => ({ value, label: `${value}` }))
  const chosen = vi.fn()
  const opened = vi.fn()
  await draw(<MenuSelect value={4} options={options} ariaLabel="columns" onChange={chosen} onOpen={opened} />)
  await send($('button'), key('ArrowDown'))
  expect(opened).toHaveBeenCalled()
  expect(chosen).toHaveBeenLastCalledWith(1)
  expect($('[role="listbox"]')).not.toBeNull()
  await draw(<MenuSelect value={9} options={options} ariaLabel="columns" onChange={chosen} />)
  await send($('button'), key('ArrowUp'))
  expect(chosen).toHaveBeenLastCalledWith(4)
})

test('an open list that gets longer still ends at its button', async () => {
  const height = vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get')
  height.mockImplementation(function (this: HTMLElement) {
    return 30 * this.children.length
  })
  const place = vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect')
  place.mockReturnValue(new DOMRect(0, innerHeight - 39.5, 100, 30))
  const list = (count: number) => {
    const options = Array.from({ length: count }, (_, value) => ({ value, label: `${value}` }))
    return <MenuSelect value={0} options={options} ariaLabel="outputs" onChange={() => {}} />
  }
  await draw(list(2))
  await act(async () => $('button').click())
  const top = () => Number.parseFloat($('[role="listbox"]').style.top)
  const before = top()
  await draw(list(3))
  expect(before - top()).toBe(30)
  // However many there are, they end above the button.
  expect($('[role="listbox"]').style.maxHeight).toBe(`${innerHeight - 40 - 4 - 8}px`)
  vi.restoreAllMocks()
})

function Surface({ close }: { close: () => void }) {
  const surface = useRef<HTMLDivElement>(null)
  useDismiss(surface, close)
  return (
    <div ref={surface} id="surface">
      <button type="button" id="inside">
        x
      </button>
    </div>
  )
}

function Opener() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" id="opener" onClick={() => setOpen(true)}>
        x
      </button>
      {open && <Surface close={() => setOpen(false)} />}
    </>
  )
}

test.each([
  ['the event of the key dispatcher', () => send($('#surface'), new Event(ESCAPE_DISMISS))],
  ['Escape', () => send($('#inside'), key('Escape'))],
  ['a press outside', () => send(document.body, new Event('pointerdown', { bubbles: true }))],
])(
  'an open surface is marked for Escape, and closes on %s with the focus back at its opener',
  async (_, close) => {
    await draw(<Opener />)
    $('#opener').focus()
    await act(async () => $('#opener').click())
    expect($('#surface').dataset.escapeDismiss).toBe('true')
    $('#inside').focus()
    await send($('#inside'), new Event('pointerdown', { bubbles: true }))
    expect($('#surface')).not.toBeNull()
    await close()
    expect($('#surface')).toBeNull()
    expect(document.activeElement?.id).toBe('opener')
  },
)

const closing = { eyebrow: '', title: '', onClose: () => {} }
const SURFACES = {
  dialog: <Dialog {...closing} />,
  popover: <Popover {...closing} place={{ x: 0, y: 0 }} />,
}

test.each(
  (['dialog', 'popover'] as const).flatMap((surface) => [
    { surface, opened: 'the pointer', from: 'button', to: '' },
    { surface, opened: 'the pointer', from: 'text', to: 'text' },
    { surface, opened: 'a key', from: 'button', to: 'button' },
  ]),
)('a closed $surface, opened with $opened from a $from, leaves the focus at "$to"', async (way) => {
  const page = (surface: ReactNode) => (
    <>
      <button type="button" id="button" />
      <input id="text" />
      {surface}
    </>
  )
  const uninstall = installPlaybackFocusHandoff(document)
  await draw(page(null))
  $(`#${way.from}`).focus()
  const means = way.opened === 'a key' ? 'keydown' : 'pointerdown'
  await send($(`#${way.from}`), new Event(means, { bubbles: true }))
  await draw(page(SURFACES[way.surface]))
  const inside = $('[role="dialog"] button')
  inside.focus()
  await send(inside, key('Enter'))
  await draw(page(null))
  uninstall()
  expect(document.activeElement?.id).toBe(way.to)
})

test('a slider counts every step, also before its owner has answered, and then shows the answer', async () => {
  const frames: FrameRequestCallback[] = []
  const request = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((run) => frames.push(run))
  const steps: number[] = []
  await draw(<Slider value={1} onChange={(value) => steps.push(value)} />)
  const slider = $('input') as HTMLInputElement
  for (let step = 0; step < 3; step += 1) {
    slider.stepUp()
    await send(slider, new Event('input', { bubbles: true }))
  }
  expect([steps, slider.value]).toEqual([[2, 3, 4], '4'])
  request.mockRestore()
  for (const run of frames) await act(async () => run(0))
  expect(slider.value).toBe('1')
})

test('a slider follows its owner back while the main window is minimised and draws no frame', async () => {
  const frames: FrameRequestCallback[] = []
  const request = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((run) => frames.push(run))
  await draw(<Slider value={1} onChange={() => {}} />)
  const slider = $('input') as HTMLInputElement
  slider.stepUp()
  await send(slider, new Event('input', { bubbles: true }))
  await draw(<Slider value={2} onChange={() => {}} />)
  await draw(<Slider value={1} onChange={() => {}} />)
  expect(slider.value).toBe('1')
  request.mockRestore()
  for (const run of frames) await act(async () => run(0))
})

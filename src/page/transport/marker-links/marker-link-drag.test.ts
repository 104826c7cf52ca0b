// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { beginMarkerLinkDrag, isWaveformMarkerLinkGesture } from './marker-link-drag'

let told: string[]
/** The element under the pointer. */
let under: Element | null

afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})
beforeEach(() => {
  vi.useFakeTimers()
  told = []
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    run()
    return 0
  })
  document.body.innerHTML = `
    <div id="frame"><i id="marker"><b></b></i></div>
    <div data-track-id="target" data-track-kind="music"><span id="target"></span></div>
    <div data-track-id="note" data-track-kind="note" id="note"></div>
    <div data-track-id="source" data-track-kind="music" id="source"></div>
    <div data-track-id="elsewhere" data-track-kind="music" id="elsewhere"></div>`
  document.elementFromPoint = () => under
  for (const element of document.querySelectorAll('#frame, i, b')) {
    element.getBoundingClientRect = () => ({ left: 10, right: 30, top: 0, bottom: 80, width: 20 }) as DOMRect
  }
})

const $ = (id: string) => document.getElementById(id)!
const event = (type: string, x: number, fields = {}) =>
  Object.assign(new Event(type, { bubbles: true, cancelable: true }), {
    ...{ pointerId: 1, clientX: x, clientY: 0, button: 0, ...fields },
  }) as PointerEvent
const begin = () =>
  beginMarkerLinkDrag({
    owner: $('frame'),
    marker: $('marker'),
    event: event('pointerdown', 0),
    sourceId: 'source',
    targets: ['target', 'note', 'source'].map((id) => ({ id, title: id })),
    label: (title) => `to ${title}`,
    onFinish: () => told.push('finished'),
    onCommit: (id) => told.push(id),
  })
const move = (x: number, id: string | null) => {
  under = id ? $(id) : null
  window.dispatchEvent(event('pointermove', x))
}
const release = (fields = {}) => window.dispatchEvent(event('pointerup', 50, fields))
const leftovers = () =>
  document.querySelectorAll('.link-line, .link-hint, [data-escape-dismiss], [data-marker-link-candidate]')
    .length + document.documentElement.attributes.length

describe('a marker on its way to a card', () => {
  it('says where it would land, and lands there', () => {
    begin()
    move(50, 'target')
    expect(document.querySelector('.link-hint')!.textContent).toBe('to target')
    expect($('target').parentElement!.dataset.markerLinkCandidate).toBe('true')
    release()
    expect([told, leftovers()]).toEqual([['finished', 'target'], 0])
  })

  it.each(['note', 'source', 'elsewhere', null])('can’t land on %s', (id) => {
    begin()
    move(50, id)
    release()
    expect([told, leftovers()]).toEqual([['finished'], 0])
  })

  it.each([
    ['without moving', () => release({ clientX: 3 })],
    ['with another button', () => release({ button: 2 })],
    ['by leaving the window', () => window.dispatchEvent(new Event('blur'))],
    [
      'with Escape',
      () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    ],
  ])('is let go %s', (way, end) => {
    begin()
    if (way === 'without moving') under = $('target')
    else move(50, 'target')
    end()
    release()
    expect([told, leftovers()]).toEqual([['finished'], 0])
  })

  it('keeps the click that follows from the card', () => {
    begin()
    move(50, 'target')
    release()
    const clicks: string[] = []
    $('target').addEventListener('click', () => clicks.push('card'))
    $('target').click()
    $('target').click()
    expect(clicks).toEqual(['card'])
  })
})

it('begins with the modifier of the system', () => {
  const press = { button: 0, ctrlKey: false, shiftKey: false, altKey: false, metaKey: false }
  const begins = (platform: string, keys: Partial<typeof press>) =>
    isWaveformMarkerLinkGesture({ ...press, ...keys }, platform)
  expect(begins('darwin', { altKey: true, metaKey: true })).toBe(true)
  expect(begins('linux', { altKey: true })).toBe(true)
  expect(begins('win32', { altKey: true, metaKey: true })).toBe(false)
  expect(begins('win32', { altKey: true, ctrlKey: true })).toBe(false)
})

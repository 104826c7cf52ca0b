// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import {
  hasBlockingPlaybackDialog,
  isPlaybackSettingsBackground,
  isTextEntryTarget,
} from './playback-surface'

beforeEach(() => document.body.replaceChildren())

function put(html: string): Element {
  document.body.insertAdjacentHTML('beforeend', html)
  return document.body.lastElementChild!
}

test.each([
  ['<input>', true],
  ['<input type="NUMBER">', true],
  ['<input type="time">', true],
  ['<input type="checkbox">', false],
  ['<input type="range">', false],
  ['<textarea></textarea>', true],
  ['<div contenteditable></div>', true],
  ['<div contenteditable="false"></div>', false],
  ['<button></button>', false],
])('%s edits text: %s', (html, edits) => {
  expect(isTextEntryTarget(put(html))).toBe(edits)
})

test('playback keys work on the ground of the function menu, until something else owns them', () => {
  const menu = put('<div role="dialog" data-playback-settings="true"><p></p><button></button></div>')
  const ground = menu.querySelector('p')
  expect(hasBlockingPlaybackDialog(document)).toBe(false)
  expect(isPlaybackSettingsBackground(ground, document)).toBe(true)
  expect(isPlaybackSettingsBackground(menu.querySelector('button'), document)).toBe(false)
  for (const above of ['<div role="menu"></div>', '<i data-shortcut-capture="true"></i>']) {
    const layer = put(above)
    expect(isPlaybackSettingsBackground(ground, document)).toBe(false)
    layer.remove()
  }
})

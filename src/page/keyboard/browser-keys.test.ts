import { expect, test } from 'vitest'
import { isBrowserKey } from './browser-keys'

const press = (keys: string) => {
  const parts = keys.split('+')
  const code = parts.pop()!
  const key = code.replace(/^Key/, '').toLowerCase()
  const [ctrlKey, metaKey, altKey, shiftKey] = ['ctrl', 'cmd', 'alt', 'shift'].map((name) =>
    parts.includes(name),
  )
  return {
    key: code.startsWith('Key') ? key : code,
    code,
    ctrlKey,
    metaKey,
    altKey,
    shiftKey,
  } as KeyboardEvent
}

test.each([
  ['F5', 'web', true],
  ['ctrl+KeyR', 'web', true],
  ['ctrl+KeyP', 'web', true],
  ['ctrl+Equal', 'web', true],
  ['ctrl+shift+KeyI', 'web', true],
  ['alt+ArrowLeft', 'web', true],
  ['cmd+KeyF', 'darwin', true],
  // What edits text, and what closes the window with its question.
  ['ctrl+KeyC', 'web', false],
  ['ctrl+ArrowLeft', 'web', false],
  ['ctrl+KeyW', 'web', false],
  ['ctrl+KeyF', 'darwin', false],
  ['alt+ArrowLeft', 'darwin', false],
  ['KeyR', 'web', false],
])('%s on %s belongs to the browser: %s', (keys, platform, belongs) => {
  expect(isBrowserKey(press(keys), platform)).toBe(belongs)
})

test.each([
  ['ctrl+KeyZ', 'web'],
  ['ctrl+shift+KeyZ', 'web'],
  ['ctrl+KeyY', 'web'],
  ['cmd+KeyZ', 'darwin'],
])('%s on %s works in a text only', (keys, platform) => {
  expect(isBrowserKey(press(keys), platform)).toBe(true)
  expect(isBrowserKey(press(keys), platform, { inText: true })).toBe(false)
})

test('whoever develops can reload and look inside', () => {
  expect(
    ['F5', 'F12', 'ctrl+KeyP'].map((keys) => isBrowserKey(press(keys), 'web', { development: true })),
  ).toEqual([false, false, true])
})

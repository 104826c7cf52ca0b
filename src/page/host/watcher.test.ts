import { expect, test } from 'vitest'
import { isBrowserShortcut } from './watcher'

test.each([
  ['F5', true],
  ['ctrl+r', true],
  ['ctrl+p', true],
  ['ctrl+=', true],
  ['ctrl+shift+I', true],
  ['ctrl+shift+C', true],
  ['alt+ArrowLeft', true],
  ['ctrl+c', false],
  ['ctrl+z', false],
  ['ctrl+shift+Z', false],
  ['ctrl+ArrowLeft', false],
  ['ctrl+w', false],
  ['r', false],
  ['ArrowLeft', false],
  [' ', false],
])('%s belongs to the browser: %s', (keys, belongs) => {
  const parts = keys.split('+')
  const key = parts.pop()!
  const event = {
    key,
    ctrlKey: parts.includes('ctrl'),
    altKey: parts.includes('alt'),
    shiftKey: parts.includes('shift'),
    metaKey: false,
  }
  expect(isBrowserShortcut(event as KeyboardEvent)).toBe(belongs)
})

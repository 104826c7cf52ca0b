import { expect, test } from 'vitest'
import { safeLink } from './safe-link'

const long = (length: number) => 'https://a.example/'.padEnd(length, 'x')

test.each([
  ['https://a.example/news?x=1#top', true],
  ['http://a.example', true],
  [long(2048), true],
  [long(2049), false],
  ['https://me:secret@a.example', false],
  ['https://a.example/a b', false],
  ['https:\\\\a.example', false],
  ['data:text/html,hello', false],
  ['file:///etc/passwd', false],
  ['a.example', false],
  [7, false],
])('%.60s: %s', (link, safe) => {
  expect(safeLink(link)).toBe(safe)
})

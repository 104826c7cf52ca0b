import { expect, it } from 'vitest'
import { resolveTransportPlayingId } from './followed-card'

it.each([
  ['the only selected card that plays', ['a', 'b', 'b'], ['b'], undefined, 'b'],
  ['the old card between two', ['a', 'b'], ['a', 'b'], undefined, 'old'],
  ['the old card when no selected one plays', ['a'], ['b'], undefined, 'old'],
  ['the focused card', ['a', 'b'], ['a', 'b'], 'a', 'a'],
  ['the old card when the focused one doesn’t play', ['a', 'b'], ['b'], 'a', 'old'],
])('the transport follows %s', (_, selected, playing, focused, followed) => {
  expect(resolveTransportPlayingId(selected, playing, 'old', focused)).toBe(followed)
})

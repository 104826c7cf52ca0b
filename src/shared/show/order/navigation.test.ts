/*
 * Tests which card a next or previous command leads to. Each case overrides a few fields of one
 * request on a shared show, and decide shortens the answer to a string. Together the cases fix the
 * precedence between selection, pending start, retry, anchor and first view.
 */
import { expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../../testing/cards'
import { type NavigationRequest, resolveShowPlaybackNavigation } from './navigation'
import { isPlayable } from './standby'

/**
 * With the default accepts, the queue of category x is a, b, c: n is a text card and m plays on
 * the other output. Card b is still being checked, so it is answered as unready and not passed
 * over.
 */
const project = frozen(
  show(
    [
      song('a', { categoryId: 'x', slot: 0 }),
      song('b', { categoryId: 'x', slot: 1, status: 'checking' }),
      note('n', { categoryId: 'x', slot: 2 }),
      song('c', { categoryId: 'x', slot: 3 }),
      song('m', { categoryId: 'x', slot: 4, monitorOutput: true }),
      song('z', { categoryId: 'y', slot: 0 }),
    ],
    { categories: [category('x'), category('y')] },
  ),
)

const view = { projectId: 'show', categoryId: 'x' }
const on = (trackId: string, categoryId: string | null = 'x') => ({ projectId: 'show', categoryId, trackId })
const again = (trackId: string, direction: 1 | -1) => ({ ...on(trackId), direction })

/** "state card", or "state reason". */
function decide(request: Partial<NavigationRequest>) {
  // A decision has a track or a reason, never both, so one of them is enough to tell the cases
  // apart.
  const { state, track, reason } = resolveShowPlaybackNavigation({
    projects: [project],
    direction: 1,
    selectedIsProgress: false,
    accepts: (card) => !card.monitorOutput,
    canPlay: isPlayable,
    ...request,
  })
  return [state, track?.id ?? reason].filter(Boolean).join(' ')
}

// A selected card wins only when going forward, and only if it is neither playing nor selected by
// navigation itself; otherwise the step starts from the position. So b selected while b plays
// gives c, even with the anchor on z, because b's own category then serves as the view. A retry
// counts only in its own direction: after a failed step forward to a, going back from c gives b.
// It also yields when the operator has chosen the playing card.
it.each<[string, Partial<NavigationRequest>, string]>([
  ['nothing known', {}, 'empty'],
  ['a first view', { initialScope: view }, 'ready a'],
  [
    'a first view, going back from a selected card',
    { initialScope: view, selectedId: 'c', direction: -1 },
    'ready c',
  ],
  ['a view that is gone', { initialScope: { ...view, categoryId: 'gone' } }, 'empty'],
  ['a selection that isn’t ready', { anchor: on('a'), selectedId: 'b' }, 'unready b'],
  ['a selection in another category', { anchor: on('a'), selectedId: 'z', initialScope: view }, 'ready z'],
  ['the playing card selected', { anchor: on('b'), selectedId: 'b', currentTrackId: 'b' }, 'ready c'],
  [
    'the playing card selected, started elsewhere',
    { anchor: on('z', 'y'), selectedId: 'b', currentTrackId: 'b' },
    'ready c',
  ],
  [
    'an ended card that navigation selected',
    { anchor: on('b'), selectedId: 'b', selectedIsProgress: true },
    'ready c',
  ],
  ['a selected text card', { anchor: on('b'), selectedId: 'n' }, 'ready c'],
  ['a selected card of the other output', { anchor: on('b'), selectedId: 'm' }, 'ready c'],
  ['a start under way', { anchor: on('a'), pending: on('b') }, 'ready c'],
  ['back, whatever is selected', { anchor: on('c'), selectedId: 'a', direction: -1 }, 'unready b'],
  ['a card that isn’t ready ahead', { anchor: on('a') }, 'unready b'],
  ['the last card', { anchor: on('c') }, 'end'],
  ['back from the first card', { anchor: on('a'), direction: -1 }, 'end'],
  ['a retry', { anchor: on('a'), retry: again('b', 1) }, 'unready b'],
  ['a retry of the other direction', { anchor: on('c'), retry: again('a', 1), direction: -1 }, 'unready b'],
  ['a retry whose card is gone', { anchor: on('a'), retry: again('gone', 1) }, 'unready target-missing'],
  [
    'a retry while the operator chose the playing card',
    { anchor: on('b'), retry: again('a', 1), selectedId: 'b', currentTrackId: 'b' },
    'ready c',
  ],
  ['a position whose category is gone', { anchor: on('a', 'gone') }, 'unready source-missing'],
  ['a position whose card is gone', { anchor: on('gone') }, 'unready anchor-missing'],
  ['a position on the other output', { anchor: on('m') }, 'unready anchor-missing'],
])('with %s', (_, request, decision) => {
  expect(decide(request)).toBe(decision)
})

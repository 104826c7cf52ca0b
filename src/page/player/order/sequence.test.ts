import { expect, it } from 'vitest'
import { go, testLibrary, testShow } from '../../testing/player'

const short = (name: string, more = {}) => ({ name, duration: 5, ...more })
const sequential = { sequential: true, sequentialCategoryId: 'category' }

const run = (cards: Parameters<typeof testShow>[0], fields = {}) =>
  go({ library: testLibrary([testShow(cards, { ...sequential, ...fields })]) })

it('plays one card after the other, passes over what cannot play, and begins again', async () => {
  const cards = [short('a'), short('broken'), short('empty', { cueIn: 5, cueOut: 5 }), short('b')]
  const player = await run(cards)
  player.ops.patchTrack('broken', { status: 'error' })
  player.ops.chooseCategory('category')
  player.select('a')
  await player.press('Enter')
  await player.advance(2)
  expect(player.heard()).toEqual({ a: 1 })
  await player.advance(5)
  expect(player.heard()).toEqual({ b: 1 })
  expect(player.store.get().selection.primaryId).toBe('b')
  await player.advance(5)
  expect(player.heard()).toEqual({ a: 1 })
})

it('goes on with the card that was moved behind the playing one', async () => {
  const player = await run([short('a'), short('b'), short('c')])
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.reorderOrCopyTracks(['c'], 'a', 'after', false)
  expect(player.derived.nextCard().title).toBe('c')
  await player.advance(6)
  expect(player.heard()).toEqual({ c: 1 })
})

it('passes over a card that may not start now', async () => {
  const player = await run([short('a'), short('in work'), short('b')])
  player.guards.add({ start: ({ id }) => (id === 'in work' ? { message: 'its copy is being made' } : null) })
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(6)
  expect(player.heard()).toEqual({ b: 1 })
})

it('goes on after a card that is over before the last one has faded out', async () => {
  const player = await run([{ name: 'a', fadeOut: 8 }, short('words'), short('b')])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(1)
  await player.press('PageDown')
  await player.advance(6)
  expect(player.heard()).toEqual({ a: expect.any(Number), b: 1 })
})

it('goes on with music whose import was called off before its check', async () => {
  const player = await run([short('a')])
  const calledOff = { id: 'b', status: 'checking', error: 'called off' } as const
  player.ops.setTracks(([a]) => [a!, { ...player.card('a'), ...calledOff, slot: 1 }])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(6)
  expect(player.store.get().playingIds).toEqual(['b'])
})

it('says why nothing starts where the open view has no music', async () => {
  const player = await run([short('a', { categoryId: '' })])
  player.ops.chooseCategory('category')
  await player.press('Enter')
  expect(player.store.get().infoNotice).toBe('请先单击选择一首音乐')
})

it('goes on in its own show while another one is open and the window is hidden', async () => {
  const other = { ...testShow([{ name: 'elsewhere' }]), id: 'other' }
  const player = await go({ library: testLibrary([testShow([short('a'), short('b')], sequential), other]) })
  player.ops.chooseCategory('category')
  await player.open('a')
  void player.ops.chooseProject('other')
  await player.advance(0.5)
  player.env.show(false)
  await player.advance(7)
  expect(player.store.get().activeProjectId).toBe('other')
  expect(player.heard()).toEqual({ b: 1 })
})

it('“next” goes on from where the sequence is, also while its cards are out of view', async () => {
  const player = await run(['a', 'b', 'c', 'd'].map((name) => short(name)))
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.setSearch('something else')
  await player.press('PageDown')
  await player.advance(6)
  expect(player.heard()).toEqual({ c: 1 })
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ d: 1 })
})

it('“next” goes on within the selected cards that play in order', async () => {
  const player = await run(['a', 'b', 'c', 'd'].map((name) => short(name)))
  player.select('a')
  player.ops.selectTrack(player.card('c'), 'range')
  player.ops.setSequentialPlay(true)
  await player.press('Enter')
  await player.advance(1)
  expect([player.heard(), player.derived.nextCard().title]).toEqual([{ a: 1 }, 'b'])
})

function withRoom() {
  const room = { id: 'room', name: 'Room', color: '#11a99a', isStandby: true }
  const show = testShow([
    short('a', { jumpToStandby: true, standbyCategoryId: 'room' }),
    short('b'),
    { name: 'wait', categoryId: 'room' },
  ])
  return go({ library: testLibrary([{ ...show, categories: [...show.categories, room] }]) })
}

it('jumps to the standby room and comes back to the show with "next"', async () => {
  const player = await withRoom()
  player.ops.chooseCategory('category')
  await player.open('a')
  const coming = () => player.derived.comingCard().title
  expect(coming()).toBe('wait')
  const release = player.guards.add({ start: (_track, _phase, by) => (by === 'sequence' ? {} : null) })
  expect(coming()).toBe('b')
  release()
  await player.advance(6)
  expect(player.heard()).toEqual({ wait: 1 })
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})

it('jumps nowhere from a card that the operator put at its end, also while it was paused', async () => {
  const player = await withRoom()
  await player.open('a')
  await player.advance(1)
  await player.press('Space')
  await player.advance(1)
  player.ops.seekTo(4.98 / 5)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({})
})

it('starts nothing after a stop, however close to the end it comes', async () => {
  const player = await run([short('a'), short('b')])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(4.93)
  await player.press('Escape')
  await player.advance(5)
  expect(player.heard()).toEqual({})
})

it('a key for the next card that meets the step of the sequence skips no card', async () => {
  const player = await run([short('a'), short('b'), short('c')])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(5.2)
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
})

it('a paused sequence goes on as one', async () => {
  const player = await run([short('a'), short('b')])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(2)
  await player.press('Space')
  await player.advance(1)
  await player.press('Space')
  await player.advance(4)
  expect(player.heard()).toEqual({ b: 1 })
})

it('goes on when what was laid on top of it is over', async () => {
  const layer = { duration: 1, solo: false, categoryId: '' }
  const player = await run([short('a'), short('b'), short('c'), short('x', layer), short('y', layer)])
  player.ops.chooseCategory('category')
  await player.open('a')
  void player.ops.playCue(player.card('x'))
  await player.advance(6)
  expect(player.heard()).toEqual({ b: 1 })
  void player.ops.playTrackGroup({ tracks: [player.card('x'), player.card('y')] })
  await player.advance(5)
  expect(player.heard()).toEqual({ c: 1 })
})

/** A sequence with two jingles of 4 s that have keys; "a" has played for 3 of its 5 s, and the first one for a moment. */
async function withJingles() {
  const jingle = (key: string) => ({ duration: 4, solo: false, categoryId: '', quickPlayKey: key })
  const jingles = [short('one', jingle('Digit1')), short('two', jingle('Digit2'))]
  const player = await run([short('a'), short('b'), short('c'), ...jingles])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(3)
  await player.press('Digit1')
  await player.advance(0.1)
  return player
}

it('goes on from its song when the last jingle that a key has laid over the end of that is over', async () => {
  const player = await withJingles()
  expect(player.derived.comingCard().title).toBe('b')
  await player.advance(3)
  expect(player.heard()).toEqual({ one: 1 })
  await player.press('Digit2')
  await player.advance(2)
  expect([player.heard(), player.derived.comingCard().title]).toEqual([{ two: 1 }, 'b'])
  await player.press('Digit2')
  await player.advance(4.9)
  expect(player.heard()).toEqual({ b: 1 })
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
})

it('goes on when a jingle over its song was paused, and after one that was paused and has gone on', async () => {
  const player = await withJingles()
  await player.press('Space')
  await player.advance(2.5)
  expect(player.heard()).toEqual({ b: 1 })
  await player.press('Digit2')
  await player.advance(3)
  await player.press('Space')
  await player.advance(3)
  expect(player.heard()).toEqual({ c: 1 })
})

it('a file that is gone or breaks off silences no sequence, and the next round passes over it', async () => {
  const player = await run([short('a'), short('gone'), short('breaks'), short('b')])
  player.ops.chooseCategory('category')
  await player.open('a')
  player.audio.files.set(player.card('gone').src!, { errorCode: 4 })
  await player.advance(6)
  expect(player.heard()).toEqual({ breaks: 1 })
  expect(player.store.get().errorNotice).toMatch('"gone"')
  player.audio.files.set(player.card('breaks').src!, { errorCode: 4 })
  player.media('breaks').fail(2)
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
  expect([player.card('gone').status, player.card('breaks').status]).toEqual(['error', 'error'])

  player.audio.files.set(player.card('a').src!, { errorCode: 4 })
  player.audio.files.set(player.card('b').src!, { errorCode: 4 })
  player.ops.letDecksGo(['a'])
  player.media('b').fail(2)
  await player.advance(20)
  expect(player.heard()).toEqual({})
})

it('a file that breaks off while its song fades to a stop starts no other one', async () => {
  const player = await run([short('a'), short('b')])
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(1)
  player.ops.stopSelectedDecks(['a'], 'rewind', 2)
  await player.advance(0.5)
  player.media('a').fail(2)
  await player.advance(1)
  expect(player.heard()).toEqual({})
})

it('an operator who takes over while a card of the sequence fails has the last word', async () => {
  const player = await run([short('a'), short('slow'), short('b')])
  player.ops.chooseCategory('category')
  player.select('slow')
  await player.advance(0.2)
  await player.open('a')
  player.media('slow').stall(true)
  await player.advance(7)
  await player.press('Escape')
  await player.advance(10)
  expect(player.heard()).toEqual({})
})

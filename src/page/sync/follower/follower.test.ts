import { beforeAll, expect, test } from 'vitest'
import type { Project } from '#shared/show/records'
import { note } from '#shared/testing/cards'
import { digestAtOnce } from '../../../../tests/harness/digest'
import { type TestCard, type TestPlayer, testShow } from '../../testing/player'
import { FOLLOWING, goAsFollower, OFFERED, settle, withoutMusic } from '../testing'

beforeAll(digestAtOnce)

const media = (letter: string) => letter.repeat(64)
const here = (letter: string, fields: Partial<TestCard> = {}): TestCard => ({
  name: letter,
  mediaId: media(letter),
  src: `/media/${media(letter)}`,
  ...fields,
})
/** The host has the same music under other names, and in another order. */
const there = (cards: readonly TestCard[]): Project => {
  const show = testShow([...cards].reverse().map((card) => ({ ...card, name: `host-${card.name}` })))
  return { ...show, id: 'host-show' }
}

const follow = async (cards: readonly TestCard[], hostCards: readonly TestCard[] = cards) => {
  const joined = await goAsFollower(testShow(cards), there(hostCards))
  await joined.host.settings()
  const { player } = joined
  const deck = (id: string) => player.ops.readDecks().find((one) => one.id === id)
  return { ...joined, deck }
}

test('a card plays where the host is, and frames that say the same leave it alone', async () => {
  const { player, host, deck } = await follow([here('a'), here('b')])
  await host.plays({ 'host-b': { position: 20 } }, {}, 40)
  await player.advance(0.1)
  expect(deck('b')).toMatchObject({ phase: 'sounding' })
  expect(deck('b')!.position).toBeCloseTo(20.14, 1)
  const { generation } = deck('b')!
  for (let tick = 0; tick < 40; tick++) {
    await host.plays({ 'host-b': { position: 20.1 + tick * 0.05 + 0.15 } })
    await player.advance(0.05)
  }
  expect(deck('b')!.generation).toBe(generation)
  expect(player.store.get().playingId).toBe('b')

  // A new start of the same card, a pause, and its end.
  await host.plays({ 'host-b': { position: 0, serial: 2 } })
  await player.advance(0.1)
  expect(deck('b')!.position).toBeCloseTo(0.1, 1)
  await host.plays({ 'host-b': { position: 5, serial: 3, playing: false } })
  expect(deck('b')).toMatchObject({ phase: 'silent', position: 5 })
  await host.plays({}, { primary: null })
  expect(deck('b')!.position).toBe(0)
})

test('after a restart, what the host plays is checked at once, ahead of all other music', async () => {
  const asset = { duration: 180, formatLabel: 'WAV', waveform: [], cacheHit: true }
  const own = testShow([here('a'), here('b')])
  const { player, host } = await goAsFollower(own, there([here('a'), here('b')]), FOLLOWING, {
    'ombrixDesktop.inspectAudioAsset': (_id, options) =>
      options?.background
        ? { ok: false, error: { code: 'preparation_deferred', message: '' } }
        : { ok: true, asset: { ...asset, needsPreparation: false, needsSeekIndex: false } },
  })
  await host.settings()
  for (let tick = 0; tick < 5; tick++) {
    await host.plays({ 'host-a': { position: 5 + tick * 0.05 } }, { primary: null })
    await player.advance(0.05)
  }
  expect([player.card('a').status, player.card('b').status]).toEqual(['ready', 'checking'])
  expect(Object.keys(player.heard())).toHaveLength(1)
})

test('a show that was opened while the connection was being made gives way to the followed one', async () => {
  const { player, host, deck } = await follow([here('a')])
  player.ops.setActiveProjectId('another')
  const begun: string[] = []
  player.moments.on('starting', ({ id }) => begun.push(id))
  for (let tick = 0; tick < 20; tick++) {
    await host.plays({ 'host-a': { position: 5 + tick * 0.05 } })
    await player.advance(0.05)
  }
  expect([begun, deck('a')?.phase]).toEqual([['a'], 'sounding'])
})

test('the last moment is heard once, and whole', async () => {
  const { player, host, deck } = await follow([here('a', { cueOut: 10 })])
  await host.plays({ 'host-a': { position: 9 } })
  // A little ahead of the host, it ends first.
  await player.advance(1.05)
  await host.plays({ 'host-a': { position: 9.9 } })
  await player.advance(0.1)
  expect(deck('a')!.phase).toBe('silent')

  // A little behind, it ends after the host.
  await host.plays({ 'host-a': { position: 9, serial: 2 } })
  await player.advance(0.9)
  await host.plays({}, { primary: null })
  expect(deck('a')!.phase).toBe('sounding')
  await player.advance(0.2)
  expect(deck('a')!.phase).toBe('silent')
})

test('an in point that the host’s operator moves past the playhead leaves the playing card alone', async () => {
  const cards = [here('a')]
  const { player, host, deck } = await follow(cards)
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(0.1)
  const { generation } = deck('a')!
  await host.settings(there([here('a', { cueIn: 20 })]))
  for (let tick = 0; tick < 10; tick++) {
    await host.plays({ 'host-a': { position: 5.1 + tick * 0.05 } })
    await player.advance(0.05)
  }
  expect([deck('a')!.generation, player.card('a').cueIn]).toEqual([generation, 20])
})

test('a loop is not moved when one computer has begun the next pass and the other has not', async () => {
  const { player, host, deck } = await follow([here('a', { cueOut: 10, loop: true })])
  const at = (position: number) => host.plays({ 'host-a': { position, loop: true } })
  await at(9.7)
  await player.advance(0.35)
  expect(deck('a')!.position).toBeLessThan(1)
  const { generation } = deck('a')!
  await at(9.95)
  expect(deck('a')!.generation).toBe(generation)
  for (let tick = 0; tick < 12; tick++) {
    await at(5 + tick * 0.05)
    await player.advance(0.05)
  }
  expect(deck('a')!.generation).toBeGreaterThan(generation)
})

test('music begins where the host is by then, however long this computer takes for a start', async () => {
  const { player, host, deck } = await follow([here('a')])
  await host.plays({ 'host-a': { playing: false } })
  player.media('a').seekMs = 600
  for (let tick = 0; tick < 60; tick++) {
    await host.plays({ 'host-a': { position: 5 + tick * 0.05, serial: 2 } })
    await player.advance(0.05)
  }
  expect(deck('a')!.phase).toBe('sounding')
  expect(deck('a')!.position).toBeCloseTo(8, 1)
})

test('a follower that can’t keep up plays on beside its host, instead of falling silent with each try', async () => {
  const { player, host, deck } = await follow([here('a')])
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(0.1)
  const moves: number[] = []
  for (let tick = 0; tick < 300; tick++) {
    const { generation, position } = deck('a')!
    await host.plays({ 'host-a': { position: position + 0.4 } })
    if (deck('a')!.generation !== generation) moves.push(tick / 20)
    await player.advance(0.05)
  }
  // A single frame that was late moves nothing.
  expect(moves[0]).toBeGreaterThan(0.4)
  expect(moves).toHaveLength(3)
})

test.each([
  ['in its fade-in', { fadeIn: 10 }, { position: 5, fadeInUntil: 10 }, 0.5],
  [
    'at the start of a fade-out that is longer than the card',
    { cueOut: 20, fadeOut: 30 },
    { position: 0 },
    1,
  ],
  ['in the middle of one', { cueOut: 20, fadeOut: 30 }, { position: 10 }, 0.25],
])('joined %s, a card has the level that it has there', async (_, card, run, there) => {
  const { player, host } = await follow([here('a', card)])
  await host.plays({ 'host-a': run })
  await player.advance(0.05)
  expect(Object.values(player.audio.heard())[0]).toBeCloseTo(there, 1)
})

test('a fade-in that was joined goes on to the full level', async () => {
  const { player, host } = await follow([here('a', { fadeIn: 10 })])
  await host.plays({ 'host-a': { position: 5, fadeInUntil: 10 } })
  await player.advance(5.05)
  expect(Object.values(player.audio.heard())).toEqual([1])
})

test('a stop of the host fades here for the time that is left', async () => {
  const { player, host, deck } = await follow([here('a')])
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(1)
  await host.plays({ 'host-a': { position: 6, serial: 2, stop: { mode: 'rewind', remaining: 2 } } }, {}, 500)
  expect(deck('a')!.stop?.remaining).toBeCloseTo(1.5, 1)
  await player.advance(1.6)
  expect(deck('a')).toMatchObject({ phase: 'silent', position: 0 })
})

test('a song that can’t be played here is named when the host plays it', async () => {
  const { player, host } = await follow([here('a'), here('b')])
  player.ops.patchTrack('a', { status: 'error', error: '素材缺失' })
  await host.plays({ 'host-a': {} })
  expect(player.store.get().errorNotice).toBe('“host-a”在本机没有声音：素材缺失')
  player.ops.notify('read', 'error')
  await host.plays({ 'host-a': { position: 1 } })
  expect(player.store.get().errorNotice).toBe('read')
})

test('the host’s settings arrive while files and marks stay, and the operator can change nothing', async () => {
  const { player, host } = await follow([here('a', { hasPlayed: true }), here('b')])
  const changed = there([here('a', { fadeIn: 4, title: 'New' } as Partial<TestCard>), here('b')])
  await host.settings(changed)
  expect(player.card('a')).toMatchObject({ fadeIn: 4, hasPlayed: true, src: `/media/${media('a')}` })
  expect(player.store.get().projects[0]!.tracks.map(({ id }) => id)).toEqual(['b', 'a'])

  player.ops.updateTracksById(['a'], { fadeIn: 9 })
  await player.open('b')
  await player.ops.chooseProject('other')
  expect(player.store.get().infoNotice).toBe('多机跟随中，请从主机操作，或先退出跟随。')
  expect([player.card('a').fadeIn, player.heard()]).toEqual([4, {}])
  expect(player.guards.start(player.card('a'), 'request', 'timecode')).toEqual({
    message: '多机跟随中，请先退出跟随再使用时间码跟随。',
  })
})

test('when the host is lost the music goes on, and the keys count at once', async () => {
  const { player, host, deck } = await follow([here('a'), here('b')])
  await host.plays({ 'host-a': { position: 5 } }, { ducked: true, duckPercent: 35, volume: 60 })
  await player.advance(1)
  expect(player.store.get().volume).toBe(60)
  await host.lost()
  expect(deck('a')!.phase).toBe('sounding')
  expect(player.env.preferences.get()).toMatchObject({ duckingEnabled: true, duckingPercent: 35 })
  expect(player.store.get().duckActive).toBe(true)
  await player.press('Space')
  await player.advance(1)
  expect(deck('a')!.phase).toBe('silent')
  await player.press('Space')
  await player.advance(0.2)
  expect(deck('a')!.position).toBeGreaterThan(5)
  await player.press('PageUp')
  await player.advance(0.2)
  expect(deck('b')!.phase).toBe('sounding')
})

test('music that went on beside a lost host is not started anew once this computer follows again', async () => {
  const { player, host, deck } = await follow([here('a')])
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(1)
  const { generation } = deck('a')!
  await host.lost()
  await player.advance(10)
  void player.sync.start({ role: 'follower', host: '127.0.0.1', code: '123456' })
  await settle()
  await player.advance(0)
  await host.settings()
  await host.plays({ 'host-a': { position: 16.1 } })
  await player.advance(0.1)
  expect(deck('a')).toMatchObject({ phase: 'sounding', generation })
  await host.plays({ 'host-a': { position: 0, serial: 2 } })
  await player.advance(0.1)
  expect(deck('a')!.position).toBeCloseTo(0.1, 1)
})

test('a running sequence goes on when the host is lost', async () => {
  const { player, host, deck } = await follow([here('a'), here('b', { cueOut: 10 })])
  await host.plays({ 'host-b': { position: 8 } }, { sequential: true })
  await player.advance(0.5)
  await host.lost()
  await player.advance(3)
  expect([deck('b')!.phase, deck('a')!.phase]).toEqual(['silent', 'sounding'])
})

test('a card that the host has paused goes on with Space when the host is lost', async () => {
  const { player, host, deck } = await follow([here('a'), here('b')])
  await host.plays({ 'host-a': { position: 42, playing: false, serial: 0 } })
  await host.lost()
  await player.press('Space')
  await player.advance(0.1)
  expect(deck('a')!.position).toBeCloseTo(42.1, 1)
})

test.each<[string, (player: TestPlayer) => unknown, object]>([
  ['a pause', (player) => player.press('Space'), { a: 'silent' }],
  ['the next card', (player) => player.press('PageUp'), { a: 'silent', b: 'sounding' }],
  ['a stop', (player) => player.press('Escape'), { a: 'silent' }],
  ['a seek', ({ ops }) => ops.seekTo(0.5), { a: 'sounding' }],
  ['a turn of the volume', ({ ops }) => ops.changeVolume(40), { a: 'sounding' }],
  ['ducking', ({ ops }) => ops.toggleDucking(), { a: 'sounding' }],
  ['the switch of the sequence', ({ ops }) => ops.setSequentialPlay(true), { a: 'sounding' }],
])('when the host is silent, %s acts, and ends the following', async (_, command, phases) => {
  const { player, host, deck, desktop } = await follow([here('a'), here('b')])
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(1)
  player.ops.changeVolume(50)
  expect(player.store.get().volume).toBe(100)
  await host.silent()
  expect(desktop.asked.map(([channel]) => channel)).not.toContain('pro-sync:take-over')
  await command(player)
  await player.advance(1)
  const { volume, duckActive, projects } = player.store.get()
  // It may have been a cable: what its host says now comes too late.
  await host.silent(false)
  await host.plays({ 'host-a': { position: 60, serial: 2 } }, { volume: 100 })
  await player.advance(1)
  for (const [id, phase] of Object.entries(phases)) expect([id, deck(id)?.phase]).toEqual([id, phase])
  expect(player.store.get()).toMatchObject({ volume, duckActive, projects })
  expect(player.following.on.get()).toBe(false)
  expect(player.sync.state.get().status).toMatchObject({ role: 'follower', connected: false })
})

test('a host that speaks again goes on leading, whatever was only selected meanwhile, and what plays is not touched', async () => {
  const { player, host, deck } = await follow([here('a'), here('b')])
  await host.plays({ 'host-a': { position: 5 } }, { ducked: true, duckPercent: 35 })
  await player.advance(1)
  const { generation } = deck('a')!
  await host.silent()
  await player.select('b')
  await player.advance(3)
  await host.silent(false)
  await host.plays({ 'host-a': { position: 9 } })
  await player.advance(0.1)
  expect(deck('a')).toMatchObject({ phase: 'sounding', generation })
  expect(player.env.preferences.get()).toMatchObject({ duckingPercent: 25 })
  await player.press('Space')
  await player.advance(0.1)
  expect(deck('a')!.phase).toBe('sounding')
  await host.plays({ 'host-b': { position: 0 } })
  await player.advance(0.1)
  expect([deck('a')!.phase, deck('b')!.phase]).toEqual(['silent', 'sounding'])
})

test.each([
  ['and is led on when the host speaks again', false],
  ['and a command leaves alone what it is just starting', true],
])('a running sequence goes on while the host is silent, %s', async (_, isTaken) => {
  const { player, host, deck } = await follow([here('a'), here('b', { cueOut: 10 })])
  await host.plays({ 'host-b': { position: 8 } }, { sequential: true, selected: 1, selections: [1] })
  await player.advance(0.5)
  await host.silent()
  for (let step = 0; step < 500 && deck('a')?.phase !== 'starting'; step++) await player.advance(0.005)
  if (isTaken) player.ops.stopSelectedDecks(['b'], 'rewind')
  await player.advance(0.5)
  expect([deck('b')!.phase, deck('a')!.phase]).toEqual(['silent', 'sounding'])
  await host.silent(false)
  expect(player.following.on.get()).toBe(!isTaken)
})

test.each([
  ['its own stop button', 'operator', 'pro-sync:stop', 'alone', ''],
  [
    'a phone that stops all, of which the operator hears,',
    'phone',
    'pro-sync:take-over',
    'lost',
    '手机停止了全部播放，本机已退出跟随',
  ],
] as const)('%s silences this computer at once, and leaves the host', async (_, by, asked, state, error) => {
  const { player, host, deck, desktop } = await follow([here('a')])
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(1)
  player.ops.requestEscapeStopAll(by)
  expect(deck('a')!.phase).toBe('silent')
  expect(desktop.asked.map(([channel]) => channel)).toContain(asked)
  expect(player.sync.state.get()).toMatchObject({ follow: state, status: { error } })
  expect(player.store.get().infoNotice ?? '').toBe(error)
})

test('a stop of the host leaves a computer alone that was only offered the show, and silences it once it follows', async () => {
  const { player, host, desktop } = await goAsFollower(testShow([here('a')]), there([here('a')]), OFFERED)
  const phase = () => player.ops.readDecks()[0]?.phase
  await player.open('a')
  const projectBinding = { ...FOLLOWING.projectBinding!, state: 'suspended' as const }
  for (const status of [{ ...OFFERED, projectBinding }, OFFERED]) {
    desktop.emit('ombrixProSync.onStatus', status)
  }
  await host.stopsAll()
  expect(phase()).toBe('sounding')
  desktop.emit('ombrixProSync.onStatus', FOLLOWING)
  await host.settings()
  await host.plays({ 'host-a': { position: 20 } })
  await player.advance(0.1)
  expect(player.ops.readDecks()[0]!.position).toBeCloseTo(20.1, 1)
  await host.stopsAll()
  expect(phase()).not.toBe('sounding')
})

test('a follower whose cards fail to start has lost its host, and says why until its operator ends that', async () => {
  const { player, host } = await follow([here('a', { solo: false }), here('b', { solo: false })])
  const waits = { playing: false, serial: 1 }
  await host.plays({ 'host-a': waits, 'host-b': waits })
  for (const name of ['a', 'b']) player.media(name).refusePlay = new Error('broken')
  await host.plays({ 'host-a': { serial: 2 }, 'host-b': { serial: 2 } })
  await player.advance(1)
  await settle()
  expect(player.sync.state.get()).toMatchObject({
    follow: 'lost',
    status: { role: 'follower', error: '同步播放失败：broken' },
  })
})

test('a copy in the host’s pitch is taken though the host is silent when it is made', async () => {
  const { player, host, desktop } = await follow([here('a')])
  const copy = { id: media('f'), url: `/media/${media('f')}` }
  player.audio.files.set(copy.url, { seconds: 180 })
  let made = () => {}
  desktop.answer({
    'ombrixProAudio.prepare': () =>
      new Promise((resolve) => {
        made = () => resolve({ file: copy } as never)
      }),
  })
  await host.settings(there([here('a', { pitchSemitones: 2 })]))
  await settle()
  await host.silent()
  made()
  await settle()
  await player.advance(1)
  expect(player.card('a')).toMatchObject({ pitchSemitones: 2, mediaId: copy.id })
})

test('where a song of the host can’t be received, the operator has his keys, and the host its stop until then', async () => {
  const { player, host, deck, desktop } = await follow([here('a')])
  const fails = () => desktop.emit('ombrixProSync.onStatus', withoutMusic('failed', true))
  await host.plays({ 'host-a': { position: 5 } })
  await player.advance(0.1)
  fails()
  await host.stopsAll()
  expect(deck('a')!.phase).toBe('silent')
  await player.open('a')
  fails()
  await host.stopsAll()
  expect(deck('a')!.phase).toBe('sounding')
})

const words = (id: string, noteText: string) =>
  note(id, { categoryId: 'category', slot: 9, noteText, noteRuns: [{ text: noteText }] })
const textsOf = ({ tracks }: Project) => tracks.flatMap(({ noteText }) => noteText ?? [])

test('notes that the host would overwrite are kept first, in a copy of the show, and only once', async () => {
  const own = testShow([here('a')])
  const theirs = there([here('a')])
  const { player, host, desktop } = await goAsFollower(
    { ...own, tracks: [...own.tracks, words('mine', 'cue the lights')] },
    { ...theirs, tracks: [...theirs.tracks, words('yours', 'from the host')] },
  )
  desktop.writes.length = 0
  await host.settings()
  await settle()
  // The host asks until it hears an answer.
  await host.settings()
  await player.advance(1)
  const shows = () => player.store.get().projects.map((show) => [show.name, textsOf(show)])
  const kept = [
    ['Show', ['from the host']],
    ['Show（跟随前）', ['cue the lights']],
  ]
  expect(shows()).toEqual(kept)
  expect(player.store.get().infoNotice).toMatch('Show（跟随前）')
  // Whenever the power goes, the words are on the disk.
  expect(desktop.writes[0]!.projects.map(textsOf)).toEqual([['cue the lights'], ['cue the lights']])

  await host.settings({ ...theirs, tracks: [...theirs.tracks, words('yours', 'changed there')] })
  expect(shows()).toEqual([['Show', ['changed there']], kept[1]])
  const again = await goAsFollower(player.store.get().projects[0]!, theirs)
  await again.host.settings()
  expect(again.player.store.get().projects.map(textsOf)).toEqual([[]])
})

test('an older host, which says nothing of lyrics, makes one copy too, however often it changes its notes', async () => {
  const own = testShow([here('a')])
  const theirs = there([here('a')])
  const { player, host } = await goAsFollower(
    { ...own, tracks: [...own.tracks, words('mine', 'cue the lights')] },
    theirs,
  )
  for (const text of ['1', '2', '3', '4']) {
    await host.settings({ ...theirs, tracks: [...theirs.tracks, words('yours', text)] }, {})
    await settle()
  }
  expect(player.store.get().projects.map(textsOf)).toEqual([['4'], ['cue the lights']])
})

test('a show whose copy can’t be saved is not followed with', async () => {
  const own = testShow([here('a')])
  const { player, host, desktop } = await goAsFollower(
    { ...own, tracks: [...own.tracks, words('mine', 'cue the lights')] },
    there([here('a')]),
  )
  desktop.answer({
    'ombrixDesktop.saveState': () => {
      throw new Error('disk full')
    },
  })
  await host.settings()
  await settle()
  expect(player.store.get().projects.map(textsOf)).toEqual([['cue the lights']])
  expect(player.sync.state.get()).toMatchObject({ follow: 'lost', error: /无法保留副本/ })
})

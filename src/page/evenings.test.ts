import { expect, test } from 'vitest'
import type { PublishedState, RemoteAction, RemoteStatus } from '#shared/remote/records'
import { createTestDesktop } from './testing/desktop'
import { go, type TestCard, testLibrary, testShow } from './testing/player'

const FADE_SECONDS = 2
const NAMES = [...'abcdef']

/** The same choices for the same seed. */
function choices(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    const mixed = Math.imul(state ^ (state >>> 15), state | 1)
    const more = mixed ^ (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61))
    return ((more ^ (more >>> 14)) >>> 0) / 2 ** 32
  }
  return { next, pick: <T>(all: readonly T[]) => all[Math.floor(next() * all.length)]! }
}

function showOf({ next, pick }: ReturnType<typeof choices>) {
  const cards = NAMES.map((name): TestCard => {
    const duration = 5 + Math.round(next() * 10)
    const marker = { waveformMarkers: [3], waveformMarkerLinks: [{ time: 3, targetId: pick(NAMES) }] }
    const fields = { duration, solo: next() < 0.5, fadeOut: pick([0, 0, 1]), loop: next() < 0.1 }
    return { name, mediaId: name.repeat(64), ...fields, ...(next() < 0.7 && marker) }
  })
  return testShow(cards, next() < 0.5 ? { sequential: true, sequentialCategoryId: null } : {})
}

/** An operator and a phone act at random. Answers what they did, up to the first thing that went wrong. */
async function evening(seed: number): Promise<{ done: string[]; wrong?: string }> {
  const { next, pick } = choices(seed)
  let shown: PublishedState | null = null
  const status = { running: true, lanUrls: [] } as unknown as RemoteStatus
  const desktop = createTestDesktop(testLibrary([showOf({ next, pick })]), {
    'ombrixProRemote.getStatus': () => status,
    'ombrixProRemote.start': () => status,
    'ombrixProRemote.publishState': (state) => {
      shown = state
      return { ok: true }
    },
    'relays.claimAction': () => true,
    'relays.acknowledgeAction': () => true,
  })
  const preferences = { escapeFadeOut: next() < 0.5, escapeFadeOutSeconds: FADE_SECONDS }
  const player = await go({ desktop: desktop.bridge, preferences })
  const { env, ops, store } = player
  await player.remote.start(false)
  await player.advance(5)

  /** Since when a state lasts that may only pass. */
  const since = new Map<string, number>()
  const lasts = (name: string, ms: number, isSo: boolean) => {
    if (!isSo) since.delete(name)
    else since.set(name, since.get(name) ?? env.now())
    return isSo && env.now() - since.get(name)! > ms && name
  }
  let quietFrom = Number.POSITIVE_INFINITY
  const stopped = () => {
    quietFrom = env.now() + (preferences.escapeFadeOut ? FADE_SECONDS * 1000 : 0) + 100
  }
  let isAnswered = true
  let phoneActedAt = Number.NEGATIVE_INFINITY
  player.moments.on('command', ({ by }) => {
    isAnswered = true
    if (by === 'phone') phoneActedAt = env.now()
  })

  const mayStart = () => {
    quietFrom = Number.POSITIVE_INFINITY
  }
  const tap = (action: object, late = 0) => {
    const tappedAt = env.wallClock()
    const sent = { id: `phone-${tappedAt}`, ...action } as RemoteAction
    const dispatch = { dispatchId: 'd', tappedAt, expiresAt: tappedAt + 2500, action: sent }
    env.timer(late, () => desktop.emit('relays.action', dispatch))
  }
  const press = (key: string) => () => {
    mayStart()
    // Who presses right after a phone means the same, and it is done.
    isAnswered = env.now() - phoneActedAt < 500
    return player.press(key)
  }
  const start = (act: () => unknown) => () => {
    mayStart()
    act()
  }
  const hands: Record<string, () => unknown> = {
    Enter: press('Enter'),
    Space: press('Space'),
    'Page Down': press('PageDown'),
    Escape: () => player.press('Escape').then(stopped),
    select: () => player.select(pick(NAMES)),
    'select several': () => player.select(...NAMES.filter(() => next() < 0.4)),
    'double click': start(() => ops.handlePlayTrack(player.card(pick(NAMES)))),
    seek: () => ops.seekTo(pick([0, 0.5, 0.97, 1])),
    'switch the sequence': () => ops.setSequentialPlay(next() < 0.5),
    'phone plays': start(() => tap({ type: 'play', trackId: pick(NAMES) })),
    'phone goes on': start(() => tap({ type: 'next' }, pick([0, 300, 900]))),
    'phone pauses': () => tap({ type: 'pause' }),
  }

  /** What must not be so, by its name. */
  function look(): string | false {
    const decks = ops.readDecks()
    const isHeard = Object.keys(player.audio.heard()).length > 0
    const { infoNotice, errorNotice, playingId } = store.get()
    isAnswered ||= Boolean(infoNotice || errorNotice)
    const inHall = decks.some(({ phase, stop }) => phase === 'sounding' && !stop)
    return (
      (env.now() > quietFrom && isHeard && 'music after a stop') ||
      lasts('a key without an answer', 600, !isAnswered) ||
      lasts(
        'a card that never starts',
        3000,
        decks.some(({ phase }) => phase === 'starting'),
      ) ||
      lasts('phones see silence', 1000, inHall && !playingId && shown?.isPlaying === false) ||
      lasts('phones see music', 1000, !isHeard && shown?.isPlaying === true)
    )
  }

  const done: string[] = []
  try {
    for (let step = 0; step < 25; step += 1) {
      const hand = pick(Object.keys(hands))
      done.push(hand)
      await hands[hand]!()
      for (let left = pick([0, 2, 5, 30, 90]); left >= 0; left -= 1) {
        await player.advance(0.1)
        const wrong = look()
        if (wrong) return { done, wrong }
      }
    }
    return { done }
  } finally {
    player.scope.dispose()
  }
}

test('whatever an operator and a phone do, music obeys them, and everybody is told what plays', async () => {
  for (let seed = 1; seed <= 45; seed += 1) {
    const { done, wrong } = await evening(seed)
    expect(wrong, `evening ${seed}: ${done.join(', ')}`).toBeUndefined()
  }
})

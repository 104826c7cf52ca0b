import { beforeAll, expect, test } from 'vitest'
import type { SyncStatus } from '#shared/sync/records'
import { digestAtOnce } from '../../../tests/harness/digest'
import { type TestCard, testShow } from '../testing/player'
import type { FollowState } from './follow-state'
import { SYNC_OFF } from './status'
import { FOLLOWING, goAsFollower, LOST, OFFERED, settle, withoutMusic } from './testing'

beforeAll(digestAtOnce)

const card = (name: string): TestCard => {
  const mediaId = name.repeat(64)
  return { name, mediaId, src: `/media/${mediaId}` }
}
const cards = [card('a'), card('b')]

const joining: SyncStatus = { ...SYNC_OFF, role: 'follower' }
const elsewhere: SyncStatus = {
  ...OFFERED,
  projectBinding: { ...FOLLOWING.projectBinding!, state: 'suspended' },
}
const silent = { ...FOLLOWING, hostSilent: true }

/** Who gets his way. "Leaves": he does, and the host has lost this computer by it. */
const own = {
  operator: 'acts',
  phone: true,
  midi: true,
  timecode: true,
  plans: true,
  editor: true,
  host: false,
} as const
type Ways = { [Name in keyof typeof own]: Name extends 'operator' ? 'acts' | 'leaves' | 'refused' : boolean }
const ready: Ways = { ...own, editor: false }
const led: Ways = {
  operator: 'refused',
  phone: false,
  midi: false,
  timecode: false,
  plans: false,
  editor: false,
  host: true,
}
const unled: Ways = { ...led, operator: 'leaves', phone: true, midi: true }

test.each<[FollowState, readonly SyncStatus[], Ways]>([
  ['alone', [SYNC_OFF], own],
  ['joining', [], ready],
  ['refused', [{ ...joining, error: 'wrong code' }], own],
  ['offered', [withoutMusic('offered')], ready],
  ['offered', [elsewhere], ready],
  ['receiving', [withoutMusic('receiving')], ready],
  ['failed', [withoutMusic('failed', true)], ready],
  ['led', [withoutMusic('receiving'), FOLLOWING], led],
  ['renewed', [FOLLOWING, { ...FOLLOWING, content: withoutMusic('receiving').content }], led],
  ['partial', [FOLLOWING, { ...FOLLOWING, content: withoutMusic('failed').content }], led],
  ['preparing', [FOLLOWING, withoutMusic('receiving')], led],
  // What it stops belongs to another show.
  ['paused', [FOLLOWING, elsewhere], { ...led, host: false }],
  ['missing', [FOLLOWING, withoutMusic('receiving', true)], { ...unled, plans: true }],
  ['incomplete', [FOLLOWING, withoutMusic('failed')], { ...unled, plans: true }],
  ['silent', [FOLLOWING, silent], unled],
  // Whoever has taken over hears the reason a moment later.
  ['lost', [FOLLOWING, silent, { ...LOST, error: '' }, LOST], own],
  ['lost', [withoutMusic('offered'), LOST], own],
  ['ended', [FOLLOWING, { ...LOST, hostEnded: true }], own],
])('who has the hall in hand: %s', async (state, statuses, ways) => {
  const there = testShow(cards.map((one) => ({ ...one, name: `host-${one.name}` })))
  const hostShow = { ...there, id: 'host-show' }
  const { player, host, desktop } = await goAsFollower(testShow(cards), hostShow, joining)
  const { guards, ops } = player
  const sounds = (id: string) => ops.readDecks().some((one) => one.id === id && one.phase === 'sounding')
  await player.open('a')
  for (const status of statuses) desktop.emit('ombrixProSync.onStatus', status)
  const follow = () => player.sync.state.get().follow
  expect(follow()).toBe(state)

  const starts = (by: 'timecode' | 'schedule') => guards.start(player.card('b'), 'request', by) === null
  const others = {
    phone: guards.remote('play', 'phone') === null,
    midi: guards.remote('play', 'midi') === null,
    timecode: starts('timecode'),
    plans: starts('schedule'),
    editor: !guards.edits(),
  }
  await host.stopsAll()
  const isStopped = !sounds('a')
  await player.open('b')
  const operator = !sounds('b') ? 'refused' : follow() === state ? 'acts' : 'leaves'
  expect({ ...others, host: isStopped, operator }).toEqual(ways)
})

test('nobody changes the show with which a session begins', async () => {
  const { player, desktop } = await goAsFollower(testShow(cards), testShow(cards), SYNC_OFF)
  let begin = (_: SyncStatus) => {}
  desktop.answer({
    'ombrixProSync.start': () =>
      new Promise((resolve) => {
        begin = resolve
      }),
  })
  const begun = player.sync.start({ role: 'host' })
  await settle()
  expect([player.sync.state.get().follow, player.guards.edits()]).toEqual(['beginning', true])
  begin({ ...SYNC_OFF, role: 'host' })
  await begun
  expect(player.guards.edits()).toBe(false)
})

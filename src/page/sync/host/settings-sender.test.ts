import { expect, test } from 'vitest'
import type { AudioTrack } from '#shared/show/records'
import type { SyncSettingsChunk } from '#shared/sync/frames'
import { syncScope } from '#shared/sync/scope'
import { SyncSettingsInbox } from '#shared/sync/settings'
import { show, song } from '#shared/testing/cards'
import { unpack } from '../packing'
import { PEER } from '../testing'
import { SettingsSender } from './settings-sender'

const OLDER = { ...PEER, capabilities: PEER.capabilities.filter((name) => name !== 'packed-settings-v1') }

/** A host with followers that answer when the test lets them. They may take each part in later. */
function join(count = 1, titleLength = 1, cards = 2, lateMs = 0, peer = PEER) {
  const sender = new SettingsSender()
  const names = Array.from({ length: cards }, (_, at) => `card-${at}`)
  const followers = Array.from({ length: count }, () => new SyncSettingsInbox())
  let now = 0
  const parts: SyncSettingsChunk[] = []
  const answers: number[] = []
  const onTheWay: { readonly at: number; readonly part: string }[] = []
  async function arrive(): Promise<void> {
    while (onTheWay[0] && onTheWay[0].at <= now) {
      const { part } = onTheWay.shift()!
      for (const inbox of followers) {
        const whole = inbox.receive(JSON.parse(part))
        if (!whole) continue
        const arrived = inbox.read(whole.revision, whole.isPacked ? await unpack(whole.text) : whole.text)
        if (arrived) inbox.commit(arrived.revision, arrived.config)
      }
    }
  }
  const scopeOf = (fields: Partial<AudioTrack>) =>
    syncScope(show(names.map((id) => song(id, { mediaId: id, title: 'x'.repeat(titleLength), ...fields }))))!
  return {
    followers,
    parts,
    /** One tick of the host; answers the settings that its frame is about. */
    async tick(fields: Partial<AudioTrack>) {
      now += 50
      await arrive()
      // Answers are on their way for two ticks.
      answers.push(Math.min(...followers.map(({ revision }) => revision)))
      const settingsRevision = answers.at(-3) ?? 0
      const there = { peers: followers.map(() => peer), followers: followers.length, settingsRevision }
      const { revision } = await sender.send(
        { ...there, scope: scopeOf(fields), phrases: [], now },
        async (part) => {
          parts.push(part)
          onTheWay.push({ at: now + lateMs, part: JSON.stringify(part) })
          await arrive()
          return true
        },
      )
      return revision
    },
  }
}

test('a fader that is dragged for a minute never makes followers deaf', async () => {
  const { tick, followers, parts } = join()
  await tick({ fadeIn: 0 })
  let heard = 0
  for (let step = 1; step <= 1200; step++) {
    const about = await tick({ fadeIn: step / 100 })
    if (about === followers[0]!.revision) heard += 1
  }
  expect(heard).toBe(1200)
  for (let rest = 0; rest < 25; rest++) await tick({ fadeIn: 12 })
  expect(followers[0]!.revision).toBe(parts.at(-1)!.revision)
})

test('a computer that needs its time for the show follows, although somebody types on the host', async () => {
  const { tick, followers } = join(1, 1, 2, 2000)
  const abouts: boolean[] = []
  for (let step = 0; step < 200; step++) {
    const about = await tick({ note: 'x'.repeat(step) })
    abouts.push(about === followers[0]!.revision)
  }
  expect(abouts).toContain(true)
})

test('while a large show is on its way, frames are about what followers have', async () => {
  const { tick, followers, parts } = join(1, 4000, 60, 0, OLDER)
  while (followers[0]!.revision === 0) await tick({})
  const sent = parts.length
  expect(sent).toBeGreaterThan(10)
  for (let step = 0; step < 5; step++) await tick({})
  // All cards change, so all of them are sent again.
  const before = followers[0]!.revision
  const about = [await tick({ fadeIn: 1 })]
  while (followers[0]!.revision === before) about.push(await tick({ fadeIn: 1 }))
  expect(new Set(about.slice(0, -1))).toEqual(new Set([before]))
  expect(about.at(-1)).toBe(followers[0]!.revision)
})

test('a large show is with followers in a moment, where they can unpack it', async () => {
  const { tick, followers, parts } = join(1, 4000, 60)
  await tick({})
  expect([followers[0]!.revision, parts.length]).toEqual([1, 1])
  await tick({ note: '字'.repeat(4000) })
  await tick({ note: '字'.repeat(4000) })
  await tick({ note: '字'.repeat(4000) })
  expect(followers[0]!.revision).toBe(2)
})

test('who comes right after another one waits no longer than that one', async () => {
  const { tick, followers } = join()
  await tick({})
  for (const _ of [2, 3]) {
    followers.push(new SyncSettingsInbox())
    await tick({})
    expect(followers.at(-1)!.revision).toBe(followers[0]!.revision)
  }
})

test('whoever comes later gets everything, and the others go on', async () => {
  const { tick, followers } = join(2)
  await tick({})
  await tick({ fadeIn: 1 })
  followers.push(new SyncSettingsInbox())
  for (let step = 0; step < 50; step++) {
    const about = await tick({ fadeIn: 1 })
    expect(about).toBe(followers[0]!.revision)
  }
  const revisions = new Set(followers.map(({ revision }) => revision))
  expect([revisions.size, revisions.has(0)]).toEqual([1, false])
})

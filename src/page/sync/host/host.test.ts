import { beforeAll, expect, test } from 'vitest'
import type { SyncContentSnapshot, SyncSelectionNotice } from '#shared/sync/content'
import type { SyncFrame, SyncStateFrame } from '#shared/sync/frames'
import type { GlobalStop, SyncStatus } from '#shared/sync/records'
import { digestAtOnce } from '../../../../tests/harness/digest'
import type { Answers } from '../../bridge/joined'
import { createTestDesktop } from '../../testing/desktop'
import { go, type TestCard, type TestPlayer, testCard, testLibrary, testShow } from '../../testing/player'
import { SYNC_OFF } from '../status'
import { PEER, settle } from '../testing'

beforeAll(digestAtOnce)

const music = (letter: string, fields: Partial<TestCard> = {}): TestCard => ({
  name: letter,
  mediaId: letter.repeat(64),
  src: `/media/${letter.repeat(64)}`,
  ...fields,
})

/** A player that leads one follower, which the test plays. */
async function goAsHost(
  cards: readonly TestCard[],
  prepare: (player: TestPlayer) => unknown = () => {},
  answers: Answers = {},
) {
  const frames: SyncFrame[] = []
  const contents: (SyncContentSnapshot | SyncSelectionNotice)[] = []
  const stops: GlobalStop[] = []
  const project = { originId: 'c'.repeat(32), sourceId: 'show', name: 'Show', revision: 1 }
  /** What the follower has. */
  const has = { contentRevision: 0, followers: 1, settingsRevision: 0 }
  let status: SyncStatus = {
    ...SYNC_OFF,
    role: 'host',
    code: '123456',
    connected: true,
    peers: [PEER],
    versions: [{ ...has }],
    project,
  }
  let refuses = 0
  const takes = (news: Partial<typeof has>) => {
    Object.assign(has, news)
    status = { ...status, versions: [{ ...has }] }
    desktop.emit('ombrixProSync.onStatus', status)
  }
  const desktop = createTestDesktop(
    testLibrary([testShow(cards), { ...testShow([]), id: 'other', name: 'Other' }]),
    {
      'ombrixProSync.status': () => SYNC_OFF,
      'ombrixProSync.start': () => status,
      'ombrixProSync.stop': () => SYNC_OFF,
      'ombrixProSync.setContent': (content) => {
        contents.push(content)
        const isOther = 'tracks' in content && content.tracks.length !== cards.length
        if (isOther) status = { ...status, contentRevision: status.contentRevision + 1 }
        return status
      },
      'ombrixProSync.publishStopAll': (stop) => {
        refuses -= 1
        if (refuses >= 0) throw new Error('busy')
        stops.push(stop)
      },
      'ombrixProSync.publish': (frame) => {
        frames.push(frame)
        const chunk = frame.settingsChunk
        const isOfThat = (frame.contentRevision ?? 0) === has.contentRevision
        if (isOfThat && chunk && chunk.part === chunk.total - 1) {
          takes({ settingsRevision: chunk.revision })
        }
        return isOfThat
      },
      ...answers,
    },
  )
  const player = await go({ desktop: desktop.bridge })
  await prepare(player)
  void player.sync.start({ role: 'host' })
  await settle()
  await player.advance(0.3)
  await settle()
  const states = () => frames.filter((frame): frame is SyncStateFrame => !frame.settingsChunk)
  return {
    player,
    frames,
    states,
    contents,
    stops,
    catchUp: () => takes({ contentRevision: status.contentRevision, settingsRevision: 0 }),
    refuseNextStop: () => {
      refuses = 1
    },
    loseFollower: () => desktop.emit('ombrixProSync.onStatus', { ...status, connected: false, peers: [] }),
  }
}

test('followers hear what plays, and settings only when they change', async () => {
  const { player, frames, states } = await goAsHost([music('a'), music('b', { playbackRate: 1.5 })])
  expect(player.sync.state.get().error).toBe('')
  await player.open('b')
  await player.advance(1)
  const last = states().at(-1)!
  expect(last.runs).toMatchObject([{ index: 1, playing: true, rate: 1.5, loop: false }])
  expect(last.runs[0]!.position).toBeCloseTo(1.5, 0)
  const chunks = () => frames.filter(({ settingsChunk }) => settingsChunk).length
  frames.length = 0
  await player.advance(2)
  expect(states().length).toBeGreaterThan(30)
  expect(states().filter(({ meta }) => meta).length).toBeLessThan(5)
  expect(chunks()).toBe(0)
  player.ops.updateTracksById(['a'], { fadeIn: 2 })
  await player.advance(0.2)
  expect(chunks()).toBe(1)

  const revision = states().at(-1)!.seekRevision
  player.ops.seekTo(0.5)
  await player.advance(0.3)
  expect(states().at(-1)!.seekRevision).toBe(revision + 1)
})

test('a damaged song stays at home, and holds up nobody', async () => {
  const { player, contents, states } = await goAsHost([music('a'), music('b')], ({ ops }) =>
    ops.patchTrack('b', { status: 'error', error: 'broken' }),
  )
  const snapshot = contents.find((content): content is SyncContentSnapshot => 'tracks' in content)!
  expect(snapshot.tracks.map(({ key }) => key)).toEqual(['a'])
  expect(player.sync.ownShow()).toMatchObject({ ready: true, leftOut: 1 })
  await player.open('a')
  await player.advance(0.2)
  expect(states().at(-1)!.runs).toHaveLength(1)
})

test('after a restart a host waits for no silence: what has played before is shared, and the rest joins', async () => {
  let isPutOff = true
  const checked = { duration: 180, formatLabel: 'WAV', waveform: [], cacheHit: true }
  const asset = { ...checked, needsPreparation: false, needsSeekIndex: false }
  const known = { playbackProfile: 'an older browser' }
  const { player, contents } = await goAsHost(
    [music('a', known), music('b', known), music('c'), music('d', { ...known, status: 'error' })],
    (started) => started.open('a'),
    {
      'ombrixDesktop.inspectAudioAsset': (_id, options) =>
        options?.background && isPutOff
          ? { ok: false, error: { code: 'preparation_deferred', message: '' } }
          : { ok: true, asset },
    },
  )
  const shared = () => (contents.at(-1) as SyncContentSnapshot).tracks.map(({ key }) => key)
  expect([player.sync.state.get().error, shared()]).toEqual(['', ['a', 'b']])
  isPutOff = false
  player.ops.stopAll()
  await player.advance(1)
  await settle()
  expect(shared()).toEqual(['a', 'b', 'c', 'd'])
})

test('a file that has gone keeps no other song from being sent, and no check of the show is needed to find it', async () => {
  const lost = 'b'.repeat(64)
  const shared: string[][] = []
  const { player } = await goAsHost([music('a'), music('b')], () => {}, {
    'ombrixProSync.setContent': (content) => {
      const cards = 'tracks' in content ? content.tracks : []
      shared.push(cards.map(({ key }) => key))
      const lostFiles = cards.some(({ mediaId }) => mediaId === lost) ? [lost] : []
      return { ...SYNC_OFF, role: 'host', code: '123456', lostFiles }
    },
  })
  await player.advance(1)
  await settle()
  expect(shared).toEqual([['a', 'b'], ['a']])
  expect(player.sync.ownShow().leftOut).toBe(1)
})

test('a follower that still lacks a new card hears on about the others', async () => {
  const { player, states, catchUp } = await goAsHost([music('a')])
  const last = () => {
    const { contentRevision = 0, runs } = states().at(-1)!
    return [contentRevision, runs[0]?.index]
  }
  const show = player.library.activeProject()!
  // Its file stands before that of the other one.
  const added = testCard(music('0'), 1)
  player.ops.replaceProject(show, { ...show, tracks: [...show.tracks, added] })
  await player.advance(0.2)
  await settle()
  await player.open('a')
  await player.advance(0.3)
  expect(last()).toEqual([0, 0])
  catchUp()
  await player.advance(0.3)
  expect(last()).toEqual([1, 1])
})

test('a stop of everything is told until it was taken', async () => {
  const { player, stops, refuseNextStop } = await goAsHost([music('a')])
  refuseNextStop()
  player.ops.fadeStopAll(2)
  await player.advance(0.5)
  expect(stops).toEqual([{ revision: 1, fadeSeconds: 2 }])
})

test('another show is announced, and this one again', async () => {
  const { player, contents, states } = await goAsHost([music('a')])
  void player.ops.chooseProject('other')
  await player.advance(0.5)
  expect(contents.at(-1)).toMatchObject({ selectionOnly: true, sourceId: 'other', name: 'Other' })
  const { infoNotice } = player.store.get()
  expect(infoNotice).toBe('跟随机继续播放当前音乐，切回“Show”后恢复跟随')
  const before = states().length
  await player.advance(0.5)
  expect(states()).toHaveLength(before)
  void player.ops.chooseProject('show')
  await player.advance(1)
  await settle()
  expect(contents.at(-1)).toMatchObject({ sourceId: 'show', tracks: [{ key: 'a' }] })
})

test('a show that was left and opened again while it was described is described anew', async () => {
  const told: string[] = []
  let isTaken = () => {}
  const { player } = await goAsHost([music('a')], () => {}, {
    'ombrixProSync.setContent': async (content) => {
      told.push('tracks' in content ? `all of ${content.sourceId}` : content.sourceId)
      if (told.length === 1) {
        await new Promise<void>((resolve) => {
          isTaken = resolve
        })
      }
      return { ...SYNC_OFF, role: 'host', code: '123456' }
    },
  })
  for (const show of ['other', 'show']) {
    void player.ops.chooseProject(show)
    await player.advance(0.2)
  }
  isTaken()
  await player.advance(1)
  expect(told).toEqual(['all of show', 'other', 'show', 'all of show'])
})

test('why a show could not be sent is told until it could', async () => {
  const damaged = '同步素材内容校验失败，请重新导入音乐'
  const { player } = await goAsHost([music('a'), music('b')], () => {}, {
    'ombrixProSync.setContent': (content) => {
      if ('tracks' in content && content.tracks.length > 1) throw new Error(damaged)
      return { ...SYNC_OFF, role: 'host', code: '123456' }
    },
  })
  expect(player.sync.state.get().warning).toBe(damaged)
  player.ops.setTracks((tracks) => tracks.slice(0, 1))
  await player.advance(0.5)
  await settle()
  expect(player.sync.state.get().warning).toBe('')
})

test('the operator of a host hears that a follower is gone', async () => {
  const { player, loseFollower } = await goAsHost([music('a')])
  expect(player.store.get().errorNotice).toBeNull()
  loseFollower()
  expect(player.store.get().errorNotice).toBe('跟随机“other”已断开')
})

import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { AudioTrack, PersistedState, Project } from '#shared/show/records'
import { SettingsReader } from '#shared/sync/config/capture'
import { mediaIds } from '#shared/sync/content'
import type { SyncStatus } from '#shared/sync/records'
import { syncScope } from '#shared/sync/scope'
import { category, note, show, song } from '#shared/testing/cards'
import { digestAtOnce } from '../../../../tests/harness/digest'
import type { Answers } from '../../bridge/joined'
import { syncFingerprint } from '../fingerprint'
import { captureSyncContent } from '../host/content'
import { FOLLOWING, goAsFollower, settle, withoutMusic } from '../testing'

beforeAll(digestAtOnce)

const text = (id: string, noteText: string) =>
  note(id, { categoryId: 'x', slot: 0, noteText, noteRuns: [{ text: noteText }] })
const fileOf = (id: string) => ({ id, fileName: 'a.wav', size: 1, extension: '.wav', mimeType: 'audio/wav' })
const theirs = (...texts: string[]) =>
  show(
    texts.map((one) => text(one, one)),
    { id: 'host-show', name: 'Host show', categories: [category('x')] },
  )

/** A computer that was offered the host's show, and whose disk the test plays. */
async function join(
  own = show([text('own', 'own')], { name: 'Own' }),
  hostShow = theirs(),
  answers: Answers = {},
) {
  const joined = await goAsFollower(own, hostShow, { ...FOLLOWING, connected: false }, answers)
  const { player, desktop, host } = joined
  const applied = vi.fn(({ revision }) => ({ ...FOLLOWING, contentRevision: revision }))
  desktop.answer({ 'ombrixProSync.contentApplied': applied })
  /** A version of the host's show has come with all its music. */
  const arrive = async (hostShow: Project, revision = 1, before: Partial<SyncStatus> = {}) => {
    const scope = syncScope(hostShow)!
    const fingerprint = await syncFingerprint(scope)
    const originId = FOLLOWING.project!.originId
    const snapshot = captureSyncContent(new SettingsReader(), scope, fingerprint)
    const facts = { trackCount: 0, totalBytes: 0, receivedBytes: 0, message: '', name: '' }
    const content = { state: 'applying', revision, fingerprint, ...facts } as const
    desktop.emit('ombrixProSync.onStatus', { ...FOLLOWING, connected: false, content, ...before })
    desktop.emit('ombrixProSync.onContent', {
      generation: 1,
      value: {
        manifest: { ...snapshot, originId, revision, media: mediaIds(snapshot).map(fileOf) },
        assets: mediaIds(snapshot).map((id) => ({ id })),
        project: FOLLOWING.project!,
        originId,
      },
    })
    await settle()
  }
  const whileSaving = (act: (library: PersistedState) => void) =>
    desktop.answer({
      'ombrixDesktop.saveState': (library) => {
        act(library)
        desktop.saved = library
        return { ok: true, updatedAt: '' }
      },
    })
  const shows = (library: Pick<PersistedState, 'projects'> = player.store.get()) =>
    library.projects.map(({ name, tracks }) => [name, ...tracks.map(({ noteText }) => noteText)])
  return { player, desktop, host, applied, arrive, whileSaving, shows }
}

test('a received show that the library can’t hold is refused, and everything else is saved on', async () => {
  const { player, applied, arrive, whileSaving, shows } = await join()
  whileSaving(({ projects }) => {
    if (projects.length > 1) throw new Error('播放器数据超过保存上限')
  })
  await arrive(theirs('a'))
  expect(applied).toHaveBeenCalledWith(expect.objectContaining({ revision: 1, error: true }))
  expect(shows()).toEqual([['Own', 'own']])
  player.ops.changeVolume(50)
  await player.advance(1)
  expect(player.store.get().saveState).toBe('saved')

  const warning = () => player.sync.state.get().warning
  expect(warning()).toBe('播放器数据超过保存上限')
  whileSaving(() => {})
  await arrive(theirs('a'))
  expect(warning()).toBe('')
})

test('a session that ends while the show is saved leaves nothing of it, in the window or on the disk', async () => {
  const { player, desktop, arrive, whileSaving, shows } = await join()
  whileSaving(({ projects }) => {
    if (projects.length > 1) void player.sync.stop()
  })
  await arrive(theirs('a'))
  await player.advance(1)
  expect([shows(), shows(desktop.saved!)]).toEqual([[['Own', 'own']], [['Own', 'own']]])
})

test('the next version takes the place of the last, with what was set here while it was saved, and what was written', async () => {
  const { player, arrive, whileSaving, shows } = await join()
  await arrive(theirs('a', 'b'))
  const mirror = player.store.get().projects[1]!
  player.ops.replaceProject(mirror, {
    ...mirror,
    tracks: [...mirror.tracks, { ...text('mine', 'mine'), categoryId: mirror.categories[0]!.id }],
  })
  const [a] = mirror.tracks
  whileSaving(({ projects }) => {
    if (projects[1]!.tracks.length === 1) player.ops.patchTrack(a!.id, { stageAssistantAutoSend: true })
  })
  await arrive(theirs('a'), 2)
  expect(shows()).toEqual([
    ['Own', 'own'],
    ['Host show', 'a'],
    ['Host show（跟随前）', 'a', 'b', 'mine'],
  ])
  expect(player.store.get().projects[1]!.tracks[0]).toMatchObject({ id: a!.id, stageAssistantAutoSend: true })
})

test('the host leads on when its new music has come, however long the operator could use his keys', async () => {
  const { player, desktop, arrive } = await join()
  desktop.emit('ombrixProSync.onStatus', FOLLOWING)
  await arrive(theirs('a'), 1, { hostSilent: true })
  await expect.poll(() => player.following.on.get()).toBe(true)
  expect(player.sync.state.get().error).toBe('')
})

const music = (id: string, fields: Partial<AudioTrack> = {}) => {
  const mediaId = id.repeat(64)
  const about = { mediaId, src: `/media/${mediaId}`, duration: 180, solo: false, categoryId: 'x' }
  return song(id, { ...about, ...fields })
}

test('of the host’s music only that is checked which never played in this browser', async () => {
  vi.stubGlobal('navigator', { userAgent: 'this one' })
  onTestFinished(() => void vi.unstubAllGlobals())
  const asked: string[] = []
  const own = ['a', 'b'].map((id) => music(id, { playbackProfile: id === 'a' ? 'this one' : 'another' }))
  const { player, arrive } = await join({ ...theirs(), id: 'own', tracks: own }, theirs(), {
    // As after a restart while music plays.
    'ombrixDesktop.inspectAudioAsset': (id, options) => {
      if (!options?.background) asked.push(id[0]!)
      return { ok: false, error: { code: 'preparation_deferred', message: '' } }
    },
  })
  await arrive({ ...theirs(), tracks: [music('a'), music('b')] })
  await player.advance(1)
  expect(asked).toEqual(['b'])
})

test('a follower goes on with the version that it has until the next one is open, and then with that', async () => {
  const before = { ...theirs(), tracks: [music('a')] }
  const next = { ...before, tracks: [music('a'), music('b')] }
  const { player, desktop, host, arrive } = await join({ ...before, id: 'own' }, before)
  const heard = () => player.ops.readDecks().flatMap(({ id, phase }) => (phase === 'sounding' ? id : []))
  desktop.emit('ombrixProSync.onStatus', { ...FOLLOWING, content: withoutMusic('receiving').content })
  await host.settings()
  await host.plays({ a: { position: 5 } })
  await player.advance(0.1)
  await arrive(next, 2, { connected: true })
  await player.advance(1)
  await settle()
  expect([player.store.get().projects.length, heard()]).toEqual([2, ['a']])

  // The host hasn't heard of it yet.
  await host.plays({}, { primary: null })
  expect([player.sync.state.get().error, heard()]).toEqual(['', ['a']])
  await host.shares(next, 2)
  await host.settings()
  await host.plays({ b: { position: 5 } })
  await player.advance(0.2)
  expect(heard()).toEqual([expect.stringMatching(/^sync-mirror-.*:b$/)])
})

test.each([
  ['plays it, too', { a: { position: 5 } }, [{ id: expect.stringContaining('sync-mirror-') }]],
  ['doesn’t play it', {}, []],
])('music of the show before makes room for the same card where the host %s', async (_, plays, heard) => {
  const hostShow = { ...theirs('n'), tracks: [music('a'), text('n', 'n')] }
  const { player, host, arrive } = await join({ ...hostShow, id: 'own', tracks: [music('a')] }, hostShow)
  await player.open('a')
  await arrive(hostShow)
  // The mirror's music is checked.
  await player.advance(1)
  await settle()
  await host.shares(hostShow, 1)
  await host.settings()
  await host.plays(plays)
  await player.advance(0.2)
  expect(player.ops.readDecks().filter(({ phase }) => phase === 'sounding')).toMatchObject(heard)
})

test('a follower plays the very file that its host plays, also one in which the browser seeks badly', async () => {
  const mediaId = 'a'.repeat(64)
  const music = song('a', { mediaId, src: `/media/${mediaId}`, duration: 180, categoryId: 'x' })
  const { player, desktop, arrive } = await join()
  const asset = { duration: 180, formatLabel: 'OGG', waveform: [], cacheHit: false }
  const copying = vi.fn(() => new Promise<never>(() => {}))
  desktop.answer({
    'ombrixDesktop.inspectAudioAsset': () => ({
      ok: true,
      asset: { ...asset, needsPreparation: false, needsSeekIndex: true },
    }),
    'ombrixDesktop.prepareAudioPlayback': copying,
  })
  await arrive({ ...theirs('n'), tracks: [music, text('n', 'n')] })
  await player.advance(1)
  await settle()
  const mirror = player.store.get().projects.find(({ syncMirror }) => syncMirror)
  expect(mirror?.tracks.map((track) => track.mediaId)).toContain(mediaId)
  expect(copying).not.toHaveBeenCalled()
})

test('who comes back with the host’s show open gets its changes, and nobody else gets anything unasked', async () => {
  const accepted = vi.fn(() => FOLLOWING)
  const { desktop, arrive } = await join(undefined, undefined, { 'ombrixProSync.acceptContent': accepted })
  const offer = async () => {
    desktop.emit('ombrixProSync.onStatus', withoutMusic('offered'))
    await settle()
    return accepted.mock.calls.length
  }
  expect(await offer()).toBe(0)
  await arrive(theirs('a'))
  expect(await offer()).toBe(1)
})

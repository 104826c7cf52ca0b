import { expect, test, vi } from 'vitest'
import type { AudioTrack, Project } from '#shared/show/records'
import { frozen, show, song } from '#shared/testing/cards'
import { patched } from '#shared/values'
import { Entries } from '../../player/core/entries'
import {
  type SyncPitchAsset,
  type SyncPitchContext,
  type SyncPitchPatch,
  SyncPitchQueue,
  type SyncPitchStatus,
} from './pitch-queue'

const id = (letter: string) => letter.repeat(64)
const card = (name: string, fields: Partial<AudioTrack> = {}) => song(name, { mediaId: id(name), ...fields })

/** A follower whose copies are made when the test says so. */
function follow(...cards: AudioTrack[]) {
  let local: Project = frozen(show(cards))
  let status: SyncPitchStatus | null = null
  const renders: { key: string; job: string; end(asset: SyncPitchAsset): void; fail(why: string): void }[] =
    []
  const cancelled: string[] = []
  const install = (change: (track: AudioTrack) => AudioTrack) => {
    local = frozen({ ...local, tracks: local.tracks.map((track) => change(track as AudioTrack)) })
  }
  const context: SyncPitchContext = {
    pins: new Entries(),
    render: ({ key }, job) =>
      new Promise((end, reject) => renders.push({ key, job, end, fail: (why) => reject(new Error(why)) })),
    cancel: (job) => cancelled.push(job),
    status: (next) => {
      status = next
    },
    commit: (_, patches: readonly SyncPitchPatch[]) =>
      install((track) => {
        const own = patches.find(
          (one) => one.id === track.id && one.original === (track.originalMediaId ?? track.mediaId),
        )
        return own ? patched<AudioTrack>(track, own.patch) : track
      }),
  }
  const queue = new SyncPitchQueue(context)
  /** The host's show: as here, with other fields. */
  const host = async (fields: Record<string, Partial<AudioTrack>>) => {
    const wanted = local.tracks.map((track) => patched(track as AudioTrack, fields[track.id] ?? {}))
    local = frozen(queue.reconcile(local, { ...local, tracks: wanted }))
    await vi.waitFor(() => {})
  }
  const here = (name: string) => local.tracks.find((track) => track.id === name) as AudioTrack
  const pinned = () => [...context.pins].flatMap((pins) => pins())
  return { queue, host, here, renders, cancelled, pinned, status: () => status! }
}

const copy = (letter: string): SyncPitchAsset => ({
  mediaId: id(letter),
  src: `/media/${letter}`,
  duration: 60,
})
const measured = {
  loudnessAnalysisStatus: 'measured',
  loudnessMeasurementMediaId: id('a'),
  loudnessGainDb: -3,
} as const

test('a card keeps pitch and level of its file until its copy is there', async () => {
  const { queue, host, here, renders, pinned, status } = follow(card('a'), card('a2', { mediaId: id('a') }))
  await host({ a: { pitchSemitones: 2, ...measured }, a2: { pitchSemitones: 2 } })
  expect(here('a')).toMatchObject({ mediaId: id('a') })
  expect([here('a').pitchSemitones, here('a').loudnessGainDb, queue.ready('a')]).toEqual([
    undefined,
    undefined,
    false,
  ])
  expect(status()).toMatchObject({ pending: 2, error: '' })

  expect(renders).toHaveLength(1)
  renders[0]!.end(copy('c'))
  await vi.waitFor(() => expect(queue.ready('a')).toBe(true))
  expect(here('a')).toMatchObject({
    pitchSemitones: 2,
    mediaId: id('c'),
    originalMediaId: id('a'),
    originalSrc: '/media/a',
    loudnessGainDb: -3,
    loudnessMeasurementMediaId: id('c'),
  })
  expect(here('a2')).toMatchObject({ mediaId: id('c'), pitchSemitones: 2 })
  expect(pinned()).toEqual([id('c')])

  // Back to the original, and to the copy that is known: at once.
  await host({ a: { pitchSemitones: 0 } })
  renders[1]!.end(copy('a'))
  await vi.waitFor(() => expect(here('a').originalMediaId).toBeUndefined())
  await host({ a: { pitchSemitones: 2 } })
  expect([here('a').mediaId, queue.ready('a'), renders.length]).toEqual([id('c'), true, 2])
})

test('what the host no longer wants is given up, and its late answer changes nothing', async () => {
  const { queue, host, here, renders, cancelled, status } = follow(card('a'), card('b'))
  await host({ a: { pitchSemitones: 2 } })
  await host({ a: { pitchSemitones: undefined } })
  expect(cancelled).toEqual([renders[0]!.job])
  renders[0]!.end(copy('c'))
  await host({ b: { pitchSemitones: 1 } })
  await vi.waitFor(() => expect(renders).toHaveLength(2))
  expect(here('a').mediaId).toBe(id('a'))

  queue.clear()
  renders[1]!.end(copy('d'))
  await vi.waitFor(() => {})
  expect([here('b').mediaId, status().pending, cancelled.length]).toEqual([id('b'), 0, 2])
})

test('a failure is told, holds up nobody else, and is tried again when asked', async () => {
  const { queue, host, here, renders, status } = follow(card('a'), card('b'))
  await host({ a: { pitchSemitones: 2 }, b: { pitchSemitones: 2 } })
  renders[0]!.fail('磁盘空间不足')
  await vi.waitFor(() => expect(renders).toHaveLength(2))
  renders[1]!.end({ ...copy('d'), duration: 0 })
  await vi.waitFor(() => expect(status().error).toContain('「a」变调副本准备失败：磁盘空间不足'))
  expect([queue.ready('a'), queue.ready('b')]).toEqual([false, false])
  queue.retry()
  await vi.waitFor(() => expect(renders).toHaveLength(3))
  renders[2]!.end(copy('c'))
  await vi.waitFor(() => expect(here('a').mediaId).toBe(id('c')))
})

test('a song that plays from a playback copy finds its own file again when the pitch goes back', async () => {
  const aiff = card('c', { originalMediaId: id('a'), originalSrc: '/media/a', pitchSemitones: 2 })
  const { host, here, renders } = follow(aiff)
  await host({ c: { pitchSemitones: undefined } })
  renders[0]!.end(copy('f'))
  await vi.waitFor(() => expect(here('c').mediaId).toBe(id('f')))
  expect(here('c')).toMatchObject({
    originalMediaId: id('a'),
    originalSrc: '/media/a',
    compatibilityPlayback: { version: 1, originalMediaId: id('a'), mediaId: id('f') },
  })
})

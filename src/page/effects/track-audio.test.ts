import { expect, it, vi } from 'vitest'
import type { LoudnessMeasurement, PitchCopyOptions } from '#shared/effects/audio-jobs'
import type { AudioTrack } from '#shared/show/records'
import { createTestDesktop } from '../testing/desktop'
import { go, type TestCard, testLibrary, testShow } from '../testing/player'

const media = (letter: string) => letter.repeat(64)
const [A, B, COPY] = ['a', 'b', 'c'].map(media) as [string, string, string]

const card = (name: string, mediaId: string, fields: Partial<AudioTrack> = {}): TestCard => ({
  name,
  mediaId,
  src: `/media/${mediaId}`,
  solo: false,
  ...fields,
})
const levelled = {
  loudnessLufs: -20,
  loudnessTruePeakDb: -9,
  loudnessAnalysisStatus: 'measured',
  loudnessMeasurementMediaId: A,
  loudnessGainDb: 2,
  loudnessTargetLufs: -18,
} as const

/** The program on a desktop half whose jobs end when the test says so. */
async function open(cards: readonly TestCard[], others: readonly TestCard[] = []) {
  const jobs: {
    mediaId: string
    options: PitchCopyOptions
    end(answer: unknown): void
    fail(why: string): void
  }[] = []
  const ask = (mediaId: string, options: PitchCopyOptions = {}) =>
    new Promise((resolve, reject) =>
      jobs.push({ mediaId, options, end: resolve, fail: (why) => reject(new Error(why)) }),
    )
  const canceled: string[] = []
  const show = testShow(cards)
  const desktop = createTestDesktop(testLibrary([show, testShow(others, { id: 'other' })]), {
    'ombrixProAudio.analyze': (mediaId, options) => ask(mediaId, options) as Promise<LoudnessMeasurement>,
    'ombrixProAudio.prepare': (mediaId, options) => ask(mediaId, options) as Promise<never>,
    'ombrixProAudio.cancel': (jobId) => canceled.push(jobId) > 0,
  })
  const player = await go({ desktop: desktop.bridge })
  player.audio.files.set(`/media/${COPY}`, { seconds: 180 })
  const copy = { file: { id: COPY, url: `/media/${COPY}` }, integratedLufs: -12, truePeakDb: -6 }
  return { player, jobs, canceled, copy, ...player.trackAudio }
}
const loud = { integratedLufs: -12, truePeakDb: -1, loudnessRange: 3 }

it('measures each file once, and holds back every card meanwhile', async () => {
  const { player, jobs, state, analyzeLibrary } = await open([card('a', A), card('again', A), card('b', B)])
  const scanning = analyzeLibrary()
  expect(state.get()).toMatchObject({ busy: true, progress: '范围检测 1 / 3 · a' })
  expect(player.guards.busy()).toBe(true)
  await player.open('b')
  expect([player.heard(), player.store.get().infoNotice]).toEqual([{}, '正在准备音频，请完成后播放'])
  await vi.waitFor(() => jobs[0]!.end(loud))
  await vi.waitFor(() => jobs[1]!.end({ ...loud, integratedLufs: null }))
  await scanning
  expect(jobs.map(({ mediaId }) => mediaId)).toEqual([A, B])
  expect(player.card('again')).toMatchObject({ loudnessLufs: -12, loudnessMeasurementMediaId: A })
  expect(player.card('b')).toMatchObject({ loudnessAnalysisStatus: 'silent' })
  expect(state.get()).toMatchObject({
    busy: false,
    progress: '',
    loudnessFeedback: { id: 1, state: 'success' },
  })
  await player.open('b')
  expect(player.heard()).toEqual({ [`/media/${B}`]: 1 })
})

it('measures the music of other shows too, right after a start', async () => {
  const { player, jobs, analyzeLibrary } = await open([card('a', A)], [card('b', B)])
  const scanning = analyzeLibrary()
  for (const at of [0, 1]) {
    await vi.waitFor(async () => {
      await player.advance(1)
      jobs[at]!.end(loud)
    })
  }
  await scanning
  expect(player.card('b').loudnessLufs).toBe(-12)
})

it('a scan that fails leaves the levels of tonight alone', async () => {
  const { player, jobs, state, analyzeLibrary } = await open([card('a', A, levelled), card('b', B)])
  const scanning = analyzeLibrary()
  for (const at of [0, 1]) await vi.waitFor(() => jobs[at]!.fail('音频处理组件无法启动'))
  await scanning
  expect(player.card('a')).toMatchObject(levelled)
  expect(player.card('b')).toMatchObject({
    loudnessAnalysisStatus: 'error',
    loudnessAnalysisError: '音频处理组件无法启动',
  })
  expect(state.get().loudnessFeedback).toMatchObject({
    state: 'warning',
    message: expect.stringContaining('失败 2 首'),
  })
})

it('what is cancelled writes nothing more, and keeps what was measured', async () => {
  const { player, jobs, canceled, state, analyzeLibrary, cancel } = await open([card('a', A), card('b', B)])
  const scanning = analyzeLibrary()
  await vi.waitFor(() => jobs[0]!.end(loud))
  await vi.waitFor(() => expect(jobs).toHaveLength(2))
  cancel()
  jobs[1]!.end(loud)
  await scanning
  expect(canceled).toEqual([jobs[1]!.options.jobId])
  expect(player.card('a').loudnessLufs).toBe(-12)
  expect(player.card('b').loudnessAnalysisStatus).toBeUndefined()
  expect(state.get()).toMatchObject({ busy: false, error: '', loudnessFeedback: { state: 'cancelled' } })
})

it('new cards take the level in use, and the switch takes all levels away while a card sounds', async () => {
  const { player, jobs, state, ...audio } = await open([card('a', A, levelled), card('b', B)])
  const levelling = audio.applyAdditionalLoudness(-18)
  await vi.waitFor(() => jobs[0]!.end(loud))
  await levelling
  expect(player.card('b')).toMatchObject({ loudnessGainDb: -6, loudnessTargetLufs: -18 })
  expect(player.card('a')).toMatchObject(levelled)

  await player.open('b')
  await player.advance(1)
  expect(player.heard()).toEqual({ [`/media/${B}`]: 0.5 })
  audio.changeLoudnessEnabled(false)
  await player.advance(1)
  expect(player.heard()).toEqual({ [`/media/${B}`]: 1 })

  await audio.clearLibraryLoudness()
  expect(state.get().error).toBe('请先暂停歌曲或停止播放，再检测或处理音频。')
  player.ops.stopAll()
  await audio.clearLibraryLoudness(['b'])
  expect([player.card('a').loudnessGainDb, player.card('b').loudnessGainDb]).toEqual([2, undefined])
})

it('a card gets its copy in one change, as loud as it was, and keeps its points; its original comes back whole', async () => {
  const { player, jobs, copy, state, applyPitch, reset } = await open([
    card('a', A, { ...levelled, cueIn: 20, cueOut: 180, waveformMarkers: [30] }),
    card('b', B),
  ])
  const before = player.card('a')
  await player.open('b')
  player.select('a')
  player.audio.files.set(`/media/${COPY}`, { seconds: 179.98 })

  const pitching = applyPitch(3)
  await vi.waitFor(() => expect(jobs).toHaveLength(1))
  expect(jobs[0]).toMatchObject({ mediaId: A, options: { pitchSemitones: 3 } })
  expect(state.get()).toMatchObject({ preparingTrackId: 'a', progress: '正在为「a」生成变调副本' })
  expect(player.derived.nextCard()).toMatchObject({ title: 'a', state: 'unready' })
  await player.open('a')
  expect(player.heard()).toEqual({ [`/media/${B}`]: 1 })
  expect(player.card('a')).toEqual(before)
  player.ops.updateStageCueRange('a', 'in', 25)
  jobs[0]!.end(copy)
  await player.advance(0.1)
  await pitching
  expect(player.card('a')).toMatchObject({
    mediaId: COPY,
    originalMediaId: A,
    originalSrc: `/media/${A}`,
    pitchSemitones: 3,
    duration: 179.98,
    cueIn: 25,
    cueOut: 179.98,
    waveformMarkers: [30],
  })
  // From -12 to the target that it had.
  expect(player.card('a')).toMatchObject({ loudnessGainDb: -6, loudnessMeasurementMediaId: COPY })

  // Always from the original.
  const again = applyPitch(-2)
  await vi.waitFor(() => expect(jobs[1]?.mediaId).toBe(A))
  jobs[1]!.end(copy)
  await player.advance(0.1)
  await again
  const restoring = reset()
  await player.advance(0.1)
  await vi.waitFor(() => expect(jobs[2]?.mediaId).toBe(A))
  jobs[2]!.end({ integratedLufs: -20, truePeakDb: -9 })
  await player.advance(0.1)
  await restoring
  const { originalMediaId, originalSrc, ...after } = player.card('a')
  expect([originalMediaId, originalSrc]).toEqual([undefined, undefined])
  expect(after).toMatchObject({
    mediaId: A,
    src: `/media/${A}`,
    duration: 180,
    cueIn: 25,
    cueOut: 180,
    loudnessGainDb: 2,
  })
})

it('a card that is checked while its copy is made gets the copy', async () => {
  const { player, jobs, copy, applyPitch } = await open([card('a', A)])
  player.ops.patchTrack('a', { src: undefined, status: 'checking' })
  player.select('a')
  const pitching = applyPitch(3)
  await player.advance(0.2)
  player.ops.patchTrack('a', { src: `/media/${A}`, status: 'ready' })
  jobs[0]!.end(copy)
  await player.advance(0.1)
  await pitching
  expect(player.card('a').mediaId).toBe(COPY)
})

it.each([
  ['another show is opened', (player) => player.ops.setActiveProjectId('other')],
  [
    'the card is deleted',
    (player) => player.ops.setTracks((tracks) => tracks.filter(({ id }) => id !== 'a')),
  ],
  ['its file is replaced', (player) => player.ops.patchTrack('a', { mediaId: B })],
] satisfies [string, (player: Awaited<ReturnType<typeof open>>['player']) => void][])(
  'when %s, the copy is given up without a word',
  async (_, happen) => {
    const { player, jobs, canceled, state, applyPitch } = await open([card('a', A)])
    player.select('a')
    const pitching = applyPitch(3)
    await vi.waitFor(() => expect(jobs).toHaveLength(1))
    happen(player)
    await pitching
    expect(canceled).toHaveLength(1)
    expect(state.get()).toMatchObject({ busy: false, error: '', preparingTrackId: null })
    expect(player.guards.close()).toBeNull()
  },
)

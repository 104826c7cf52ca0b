import { expect, test } from 'vitest'
import type { AudioAsset, ImportedMedia } from '#shared/media/records'
import { type Answers, createJoinedBridge } from '../bridge/joined'
import { createTestAudio } from '../testing/audio-host'
import { createTestEnv } from '../testing/env'
import { createPlayableAudioChecks, durationsAgree, type PreparationProgress } from './playable-audio'

const ID = 'a'.repeat(64)
const COPY = 'c'.repeat(64)
const SRC = `/media/${ID}`
const waveform = new Array(512).fill(0.5)

function asset(fields: Partial<AudioAsset> = {}): AudioAsset {
  return {
    duration: 100,
    formatLabel: 'MP3',
    waveform,
    cacheHit: false,
    needsPreparation: false,
    needsSeekIndex: false,
    ...fields,
  }
}

const copy = { id: COPY, url: `/media/${COPY}`, extension: '.wav' } as ImportedMedia

/** Files whose check ends only when the test says so. */
function setUp(answers: Answers = {}) {
  const env = createTestEnv()
  const audio = createTestAudio(env.clock)
  const waiting: (() => void)[] = []
  const desktop = createJoinedBridge({
    'ombrixDesktop.inspectAudioAsset': () =>
      new Promise((resolve) => {
        waiting.push(() => resolve({ ok: true, asset: asset({ duration: 180 }) }))
      }),
    'ombrixDesktop.prepareAudioPlayback': () => ({ ok: true, asset: copy }),
    'ombrixDesktop.recordAudioImportDiagnostic': () => {},
    'ombrixDesktop.promoteAudioInspection': () => ({ promoted: 1 }),
    ...answers,
  })
  const checks = createPlayableAudioChecks({ audio, env, desktop: desktop.bridge, playbackProfile: 'engine' })
  const asked = (channel: string) => desktop.asked.filter(([name]) => name === channel)
  /** Media identifiers whose check has begun, by their first letter. */
  const begun = () => asked('audio:inspect-asset').map(([, id]) => String(id)[0])
  return { env, audio, checks, waiting, asked, begun }
}

const answering = (...assets: Partial<AudioAsset>[]): Answers => ({
  'ombrixDesktop.inspectAudioAsset': () => ({ ok: true, asset: asset(assets.shift()) }),
})
const failing = (code: 'invalid_audio' | 'preparation_deferred') => ({
  'ombrixDesktop.inspectAudioAsset': () => ({ ok: false, error: { code, message: '坏' } }) as const,
})

const known = { playbackProfile: 'engine', duration: 100.19 }

test.each<[string, Answers, number | 'refused' | 'silent', typeof known | null, object]>([
  ['plays as it is', answering({}), 100, null, { src: SRC, duration: 100, seekIndexPending: false }],
  ['was checked before by this engine', answering({ cacheHit: true }), 'silent', known, { duration: 100.19 }],
  [
    'was checked before by another engine',
    answering({ cacheHit: true }),
    100,
    { ...known, playbackProfile: 'old' },
    { duration: 100 },
  ],
  [
    'is longer for the browser than it really is',
    answering({}, {}),
    101,
    null,
    { mediaId: COPY, format: 'WAV' },
  ],
  [
    'is refused by the browser',
    answering({}, {}),
    'refused',
    null,
    { src: copy.url, mediaId: COPY, waveform },
  ],
  ['has to be converted', answering({ needsPreparation: true }, {}), 'silent', null, { mediaId: COPY }],
  ['seeks badly', answering({ needsSeekIndex: true }, {}), 'silent', null, { mediaId: COPY }],
  [
    'seeks badly, but is only being restored',
    answering({ needsSeekIndex: true }),
    100,
    known,
    { src: SRC, seekIndexPending: true },
  ],
  ['is broken', failing('invalid_audio'), 100, null, { code: 'invalid_audio', message: '坏' }],
  ['has to wait', failing('preparation_deferred'), 100, null, { code: 'preparation_deferred' }],
])('a file that %s', async (_name, answers, browser, previous, expected) => {
  const { env, audio, checks } = setUp(answers)
  const decodes = typeof browser === 'number' ? { seconds: browser } : { errorCode: 4 }
  audio.files.set(SRC, decodes)
  audio.files.set(copy.url, { seconds: 100 })
  const result = checks.inspectPlayableAudio(SRC, previous).catch((error) => error)
  await env.advance(1)
  expect(await result).toMatchObject(expected)
  if (browser === 'silent') expect(audio.media.every(({ src }) => src !== SRC)).toBe(true)
})

test('a browser that never answers proves nothing against the file', async () => {
  const { env, audio, checks } = setUp(answering({}))
  const result = checks.inspectPlayableAudio(SRC).catch((error) => error)
  await env.clock.settle()
  audio.media.at(-1)!.loadMs = 1e9
  audio.media.at(-1)!.load()
  await env.advance(15.1)
  expect(await result).toMatchObject({ code: 'preparation_timeout' })
})

test('two are prepared at a time: what is wanted now, then imports, then the rest', async () => {
  const { env, checks, waiting, begun } = setUp()
  const ids = ['1', '2', '3', '4', '5', '6'].map((letter) => letter.repeat(64))
  const ask = (at: number, options: object) =>
    void checks.inspectPlayableAudio(`/media/${ids[at]}`, null, options).catch(() => {})
  for (const at of [0, 1, 2, 3]) ask(at, { background: true })
  ask(4, { importRequestId: 'import-one' })
  ask(5, {})
  // A card that waits in the background is played.
  checks.promotePlayableAudio(`/media/${ids[3]}`, null)
  const order = async () => {
    await env.advance(0.1)
    return begun().join('')
  }
  expect(await order()).toBe('12')
  for (const expected of ['126', '1264', '12645', '126453']) {
    waiting.shift()!()
    expect(await order()).toBe(expected)
  }
})

test('equal requests share one preparation, but an import keeps its own', async () => {
  const { env, checks, waiting, begun, asked } = setUp()
  const results = [
    checks.inspectPlayableAudio(SRC, null, { background: true }),
    checks.inspectPlayableAudio(SRC, null),
    checks.inspectPlayableAudio(SRC, null, { importRequestId: 'import-one' }),
  ]
  await env.advance(0.1)
  expect(begun()).toEqual(['a', 'a'])
  expect(asked('audio:promote-inspection')).toEqual([['audio:promote-inspection', ID]])
  for (const finish of waiting) finish()
  await env.advance(0.1)
  const [first, second, third] = await Promise.all(results)
  expect(second).toBe(first)
  expect(third).toEqual(first)
})

test('a cancelled import ends at once, and tells how far each file was', async () => {
  const { env, checks, begun } = setUp()
  const controller = new AbortController()
  const phases: string[][] = []
  const results = ['1', '2', '3'].map((letter, at) => {
    const told: string[] = []
    phases[at] = told
    const onProgress = ({ phase }: PreparationProgress) => told.push(phase)
    const options = { importRequestId: 'import-one', signal: controller.signal, onProgress }
    return checks.inspectPlayableAudio(`/media/${letter.repeat(64)}`, null, options).catch(({ code }) => code)
  })
  await env.clock.settle()
  controller.abort()
  expect(await results[2]).toBe('import_canceled')
  expect(phases).toEqual([
    ['renderer_queue', 'native_queue'],
    ['renderer_queue', 'native_queue'],
    ['renderer_queue', 'canceled'],
  ])
  expect(begun()).toEqual(['1', '2'])
})

test.each([
  [180.2, 180, true],
  [180.5, 180, false],
  [3607, 3600, true],
])('lengths of %d and %d seconds: the same is %s', (browser, native, same) => {
  expect(durationsAgree(browser, native)).toBe(same)
})

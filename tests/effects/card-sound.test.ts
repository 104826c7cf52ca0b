/*
 * Plays real tones through the player and checks by recording that levelling, its switch and a
 * change of key do what the cards say. The tests press the buttons, listen to the main output, and
 * read the saved state to see what reached the disk. They share one app, and the test of the
 * switch needs the levels that the first test applied.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { makeTone } from '../../src/desktop/media/testing/tones'
import type { AudioTrack } from '../../src/shared/show/records'
import { dropFiles } from '../harness/files'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

let app: PlayerApp
let music: string
beforeAll(async () => {
  music = await mkdtemp(join(tmpdir(), 'music-'))
  app = await PlayerApp.prepare({ sound: true })
  // The factors are 8 times apart, which for amplitudes is about 18 dB. The first test asks for
  // more than 15 before levelling and for less than 0.5 after it.
  await prepareShow(app.folder, [
    { name: 'quiet', hertz: 300, seconds: 60, factor: 0.5 },
    { name: 'loud', hertz: 500, seconds: 60, factor: 4 },
  ])
  await app.open()
  await app.sees('loud')
})
afterAll(async () => {
  // The app has to end before the folder goes, since it was given files from there.
  await app?.end()
  await rm(music, { recursive: true, force: true })
})

// The function menu, then the music.
afterEach(() => app.press('Escape', 'Escape'))

const saved = async (name: string): Promise<AudioTrack> => {
  const { data } = JSON.parse(await readFile(join(app.folder, 'state.json'), 'utf8'))
  // Undefined as long as no such card is on the disk, so whoever waits for a new one must allow
  // for that.
  return data.projects[0].tracks.find(({ title }: AudioTrack) => title === name)
}
/** The loudest part is the tone: a busy machine leaves holes in a recording. */
const levelOf = async (card: 'quiet' | 'loud') => {
  await app.fire(card)
  await app.hears(card === 'quiet' ? 300 : 500)
  const heard = await app.heard('main', 0.4)
  // Four stretches of 0.1 s each: a hole in one leaves the others to give the level.
  return Math.max(...[0, 0.1, 0.2, 0.3].map((from) => heard.level(from, from + 0.1)))
}

const openLoudness = () => app.page.locator('.feature', { hasText: '响度统一' }).click()

test('songs of different loudness are measured and levelled', async () => {
  expect((await levelOf('loud')) - (await levelOf('quiet'))).toBeGreaterThan(15)
  await app.press('Escape')
  await openLoudness()
  await app.click('检测所选范围')
  await app.sees('范围检测完成')
  await app.click('应用到 2 首')
  await app.sees('已统一 2 首音乐响度')
  await app.press('Escape')
  expect(Math.abs((await levelOf('loud')) - (await levelOf('quiet')))).toBeLessThan(0.5)
})

// A busy machine drops sound now and then, which no player can help: only what fails each time is a fault.
test('the switch takes the level away and brings it back without a click', { retry: 4 }, async () => {
  await app.fire('quiet')
  await openLoudness()
  const toggle = app.page.getByRole('switch', { name: '启用响度统一' })
  // Not awaited yet, because both clicks must fall into these 2 s, at about 0.5 s and 1 s.
  const heard = app.heard('main', 2)
  await sleep(500)
  await toggle.click()
  await sleep(500)
  // Puts the switch back as it was found, so that another try starts from the same state.
  await toggle.click()
  const recording = await heard
  const levels = Array.from({ length: 20 }, (_, at) => recording.level(at / 10, (at + 1) / 10))
  // The level must really have changed, or the smoothness asked for below would prove nothing.
  expect(Math.max(...levels) - Math.min(...levels)).toBeGreaterThan(5)
  expect(recording.bend()).toBeLessThan(0.02)
})

test('a song in another key keeps its length, and its own file comes back, while others play on', async () => {
  const { page } = app
  const song = await makeTone(join(music, 'song.aiff'), { seconds: 20, frequency: 400 })
  const { x, y, width, height } = (await page.locator('.tracks-viewport').boundingBox())!
  await dropFiles(page, [song], { x: x + width / 2, y: y + height / 2 })
  const card = page.locator('.track-card', { hasText: 'song' })
  await card.getByText('就绪').waitFor()
  // What the card shows can be ahead of the disk, and the comparison at the end needs a finished
  // save to start from.
  await until('the save', () => saved('song').then((track) => track?.status === 'ready'))
  const before = await saved('song')

  await app.fire('quiet')
  await card.click()
  const raise = page.getByRole('button', { name: '升高一个半音' })
  // Twelve semitones are an octave, a factor of 2: the 400 Hz of the song are heard as 800 below,
  // while its duration stays 20 s.
  for (let step = 0; step < 12; step++) await raise.click()
  await app.click('应用变调')
  await app.sees('单曲变调已更新')
  await until('the save', () => saved('song').then(({ pitchSemitones }) => pitchSemitones === 12))
  const { duration, cueOut, originalMediaId } = await saved('song')
  expect([duration, cueOut, originalMediaId]).toEqual([20, 20, before.originalMediaId])
  // A precision of -1 allows less than 5 Hz either way, so the other card must have kept its 300
  // Hz while the song was worked on.
  expect((await app.heard('main', 0.5)).pitch()).toBeCloseTo(300, -1)
  await card.dblclick()
  await app.hears(800)

  await app.press('Escape')
  await app.click('恢复原始')
  await app.sees('已恢复原始音频')
  await until('the save', () => saved('song').then(({ pitchSemitones }) => pitchSemitones === 0))
  // These three were not in the first save and are there after restoring, so they are compared
  // apart. The rest must be as it was, except for hasPlayed, which playing the song has set.
  const { pitchSemitones, playbackRate, preservePitch, ...after } = await saved('song')
  expect([pitchSemitones, playbackRate, preservePitch]).toEqual([0, 1, true])
  expect(after).toEqual({ ...before, hasPlayed: true })
})

test('a page that is loaded anew waits for no work of the old one', async () => {
  const { page } = app
  // Fifteen minutes of sound keep the tool busy long enough for the reload to fall into its work,
  // while 32 kbit/s keep the file to about 3.6 MB.
  const long = await makeTone(join(music, 'long.mp3'), { seconds: 900, output: '-ar 24000 -b:a 32k' })
  const { x, y, width, height } = (await page.locator('.tracks-viewport').boundingBox())!
  await dropFiles(page, [long], { x: x + width / 2, y: y + height / 2 })
  const card = page.locator('.track-card', { hasText: 'long' })
  await card.getByText('就绪').waitFor()
  await card.click()
  await page.getByRole('button', { name: '升高一个半音' }).click()
  await app.click('应用变调')
  const renders = async () => (await app.leftProcesses()).some((line) => line.includes('asetrate'))
  // The tool must be seen at work first, or its absence after the reload would prove nothing.
  await until('the copy to be made', renders)
  await page.reload()
  await until('the tool to end', async () => !(await renders()), 3000)
  // The copy that was broken off must not have left its new key on the saved card.
  expect((await saved('long')).pitchSemitones).toBeUndefined()
})

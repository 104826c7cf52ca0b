import { describe, expect, it, test } from 'vitest'
import { note, show, song } from '../testing/cards'
import { assistantName, cuesToDeliver, stageAssistantNotesAfter } from './assistant'
import { monitorTrackDetails } from './monitor-details'
import { isMonitorDisplay, mergeMonitorDisplay, monitorSlot, normalizeMonitorScale } from './monitor-display'
import { formatMonitorTime, monitorTimeParts } from './monitor-time'
import { monitorNoticeText, noticeTextToSend, readMonitorNotice } from './notice'
import { remoteTextCues } from './text-cues'

test.each([
  ['hours', formatMonitorTime(3725), '1:02:05'],
  ['a hair before a second', formatMonitorTime(0.9999, true), '00:00.999'],
  ['what binary fractions miss', formatMonitorTime(1.001, true), '00:01.001'],
  ['before the beginning', formatMonitorTime(-4), '00:00'],
  ['no time', formatMonitorTime(Number.NaN, true), '--:--.---'],
  ['its parts', monitorTimeParts(62.345, true, true), { whole: '−01:02', fraction: '.345', units: 7.2 }],
  ['its width', monitorTimeParts(3725, false, true).units, 8],
])('a clock shows %s', (_, answer, expected) => expect(answer).toEqual(expected))

test.each([
  ['slower, with the pitch going along', { playbackRate: 0.95, preservePitch: false }, -0.89],
  ['faster, with the pitch kept', { playbackRate: 2, pitchSemitones: 3 }, 3],
  ['twice as fast', { playbackRate: 2, preservePitch: false }, 12],
])('a card that plays %s sounds at its pitch', (_, patch, pitch) => {
  expect(monitorTrackDetails(song('a', patch)).soundingPitch).toBe(pitch)
})

describe('a notice', () => {
  const notice = { id: 'n', text: 'Five minutes', sentAt: 1000, expiresAt: 61_000 }
  test.each([
    ['expired', { expiresAt: 2000 }],
    ['longer than any', { expiresAt: 302_000 }],
    ['blank', { text: ' \n' }],
    ['without an end', { expiresAt: undefined }],
  ])('that is %s is none', (_, patch) => expect(readMonitorNotice({ ...notice, ...patch }, 2000)).toBeNull())

  it('names its sender without what would turn the line around', () => {
    const read = readMonitorNotice({ ...notice, senderName: `\u202e${'a'.repeat(42)}` }, 2000)
    expect(monitorNoticeText(read!)).toBe(`${'a'.repeat(32)}：Five minutes`)
    expect(readMonitorNotice({ ...notice, senderName: ' \u0007 ' }, 2000)).toEqual(notice)
  })

  it('has one kind of line break, and a length that a display can show', () => {
    expect(noticeTextToSend(' a\r\nb\rc ')).toBe('a\nb\nc')
    expect(noticeTextToSend('x'.repeat(1000))).toHaveLength(1000)
    expect(() => noticeTextToSend('x'.repeat(1001))).toThrow('请输入 1 至 1000 字的通知内容')
  })
})

describe('the people behind the stage', () => {
  const cue = (id: string, slot: number, noteText: string, stageAssistantAutoSend = true) =>
    note(id, { categoryId: 'x', slot, allSlot: 20 - slot, noteText, stageAssistantAutoSend } as object)
  const tracks = [
    song('b', { categoryId: 'x', slot: 7, allSlot: 0 }),
    cue('late', 8, 'behind the next song'),
    cue('second', 6, 'lights'),
    cue('blank', 5, ' '),
    cue('by hand', 4, 'not now', false),
    cue('first', 3, 'curtain'),
    note('sheet', { kind: 'program', categoryId: 'x', slot: 2, allSlot: 18, noteText: 'Act 1' }),
    song('a', { categoryId: 'x', slot: 1, allSlot: 1 }),
  ]
  const sent = (id: string, view?: string | null) =>
    stageAssistantNotesAfter(show(tracks), id, view).map((card) => card.id)

  test.each([
    ['up to the next song', sent('a'), ['first', 'second']],
    [
      'in the order of all music, when the card was started there',
      sent('a', null),
      ['late', 'second', 'first'],
    ],
    ['but nothing from the view of another category', sent('a', 'y'), []],
    ['and nothing for a card that is no music', sent('first'), []],
  ])('get the marked notes %s', (_, answer, expected) => expect(answer).toEqual(expected))

  it('get what says something, and never more than they can read', () => {
    const cues = remoteTextCues([cue('n', 1, 'Go')])
    expect(cuesToDeliver([...remoteTextCues([cue('blank', 1, ' ')]), ...cues])).toEqual(cues)
    expect(() => cuesToDeliver(remoteTextCues([cue('n', 1, ' ')]))).toThrow('提示卡还没有内容，请填写后发送')
    expect(() => cuesToDeliver(Array(17).fill(cues[0]))).toThrow('本次提示内容较多，请分开发送')
  })

  test.each([
    [' Mei ', 'Mei'],
    ['a\nb', null],
    ['  ', null],
    ['x'.repeat(33), null],
  ])('confirm as %j', (given, name) => expect(assistantName(given)).toBe(name))
})

describe('the settings of boards', () => {
  test.each([
    [0, '1'],
    [2.5, '3'],
    [40, '32'],
    ['2', '1'],
  ])('stand under the slot of board %j', (given, slot) => expect(monitorSlot(given)).toBe(slot))

  test.each([
    [82.5, 85],
    [77, 80],
    [203, 200],
    ['120', 100],
  ])('hold a size of %j', (given, scale) => expect(normalizeMonitorScale(given)).toBe(scale))

  test.each<[object]>([
    [{ '0': {} }],
    [{ '01': {} }],
    [{ '33': {} }],
    [{ '1': { width: 1 } }],
    [{ '1': { scale: '100' } }],
    [{ '1': { scale: Number.NaN } }],
    [{ '1': { constructor: 1 } }],
  ])('are refused as a whole for %j', (monitors) =>
    expect(isMonitorDisplay({ version: 1, monitors })).toBe(false),
  )

  it('are overwritten by a patch, unless it only fills gaps', () => {
    const current = { version: 1, monitors: { '1': { scale: 120 } } }
    const patch = { version: 1, monitors: { '1': { scale: 80, lyrics: 150 }, '2': { cue: 90 } } }
    expect(mergeMonitorDisplay(current, patch).monitors).toEqual(patch.monitors)
    expect(mergeMonitorDisplay(current, patch, true).monitors).toEqual({
      '1': { scale: 120, lyrics: 150 },
      '2': { cue: 90 },
    })
  })
})

/*
 * Checks how loosely typed player data and phone commands are repaired, trimmed or refused before
 * use. Most tests start from `state`, which cleans a small valid show with chosen fields replaced,
 * or from `send`, which validates one command against such a state. Repairs are compared field by
 * field, so a limit or default that moves shows up here; refusals are compared by their message.
 * The last test covers the clock estimate and needs no state.
 */
import { expect, test } from 'vitest'
import { ACTIONS, validateAction } from './actions'
import { cleanMonitor } from './monitor'
import type { RemoteState } from './records'
import { estimateServerOffset } from './server-offset'
import { cleanStageAssistant } from './stage-assistant'
import { cleanState } from './state'
import { cleanTextCues } from './text-cues'

const note = (id: string, text = 'Text', more = {}) => ({ id, kind: 'note', name: id, text, ...more })
const delivery = { deliveryId: 'cue-1', sentAt: 100, cue: note('n') }

/**
 * `more` replaces whole fields before cleaning, so a test hands in raw values and they go through
 * the same repair as the defaults.
 */
function state(more: Record<string, unknown> = {}): RemoteState {
  return cleanState({
    projectId: 'show',
    projects: [{ id: 'show' }, { id: 'other' }],
    tracks: [{ id: 'song' }],
    textCues: [note('n')],
    duration: 120,
    canEditTextCues: true,
    canSendNotice: true,
    stageAssistant: { cue: delivery },
    ...more,
  })
}

test('a state is repaired, and refused only without its cards', () => {
  // The rate of 9 comes back as 2 and the duration of -1 as 0. An order of 1.5 is no whole number
  // and is left out, and a category that isn't listed becomes null.
  const cleaned = state({
    categories: [{ id: 'a', name: 'A' }, { name: 'without identifier' }],
    tracks: [
      { id: 'one', categoryId: 'a', categoryOrder: 0, rate: 9, duration: -1 },
      { id: 'two', categoryId: 'a', categoryOrder: 1.5 },
      { id: 'three', categoryId: 'gone', categoryOrder: 2 },
      { name: 'without identifier' },
      null,
    ],
    showLocked: true,
    volume: '0.5',
    navigation: { previous: { state: 'end' }, next: { state: 'unheard of' } },
    locale: 'fr',
  })
  const card = { name: '', duration: 0, rate: 1, hasPlayed: false }
  expect(cleaned.tracks).toEqual([
    { ...card, id: 'one', rate: 2, categoryId: 'a', categoryOrder: 0 },
    { ...card, id: 'two', categoryId: 'a' },
    { ...card, id: 'three', categoryId: null },
  ])
  // Editing was granted by the default state, but the lock overrules it. A volume given as text
  // isn't converted: it falls back to 1.
  expect(cleaned).toMatchObject({ canEditTextCues: false, volume: 1 })
  // One target with an unknown state removes both, since navigation is only kept as a pair.
  expect(cleaned).not.toHaveProperty('navigation')
  expect(cleaned).not.toHaveProperty('locale')
  expect(cleaned).not.toHaveProperty('lyrics')
  expect(() => cleanState({ projectId: 'show' })).toThrow('远程播放器状态无效')
  // With held lists the missing tracks are no error, and the very same array is passed on, not a
  // copy.
  expect(cleanState({ projectId: 'show' }, cleaned).tracks).toBe(cleaned.tracks)
})

test.each([
  ['ends as it begins', 0, null],
  ['stays for five minutes', 300_000, 300_000],
  ['stays a moment longer', 300_001, null],
])('a notice that %s', (_, stay, kept) => {
  // The sender's name is nothing but an invisible direction mark, so the cleaned notice has no
  // sender at all.
  const notice = { id: 'n', text: 'Hurry', senderName: '\u202e', sentAt: 0, expiresAt: stay }
  // A null in `kept` expects no notice; otherwise the longest stay of 300,000 ms is still
  // accepted, and one millisecond more is not.
  expect(state({ notice }).notice).toEqual(kept && { id: 'n', text: 'Hurry', sentAt: 0, expiresAt: kept })
})

test('text cues stay within bounds, with runs that give exactly their text', () => {
  const long = 'x'.repeat(20_000)
  const cues = cleanTextCues([
    note('fits', 'ab', { runs: [{ text: 'a', color: '#FF0000' }, { text: 'b' }], fontSize: 48.6 }),
    note('does not', 'ab', { runs: [{ text: 'a' }, { text: 'bc' }], documentStyleVersion: 1 }),
    note('fits'),
    { id: 'sheet', kind: 'program', text: '', documentStyleVersion: 1, fontSize: 3 },
    { id: 'music', kind: 'audio' },
    note('halved', `${'x'.repeat(19_999)}🎭`),
    ...Array.from({ length: 11 }, (_, at) => note(`long ${at}`, long)),
  ])
  // The size of 48.6 is held to 48 and the 3 is raised to 14. Runs that spell "abc" don't match
  // the text "ab", so one plain run replaces them; that note also loses its style version, which
  // only programs keep.
  expect(cues.slice(0, 3)).toEqual([
    note('fits', 'ab', { runs: [{ text: 'a', color: '#FF0000' }, { text: 'b' }], fontSize: 48 }),
    note('does not', 'ab', { runs: [{ text: 'ab' }], fontSize: 22 }),
    { id: 'sheet', kind: 'program', name: '', text: '', runs: [], documentStyleVersion: 1, fontSize: 14 },
  ])
  // The emoji takes two UTF-16 units, so a cut at 20,000 would split it. It is dropped whole,
  // which leaves 19,999.
  expect(cues[3]?.text).toHaveLength(19_999)
  // The first cards use 2 + 2 + 0 + 19,999 = 20,003 units. Eight long notes fit whole, the ninth
  // is cut to 19,997, and the last two find no room.
  expect(cues.reduce((sum, { text }) => sum + text.length, 0)).toBe(200_000)
  expect(cleanTextCues(Array.from({ length: 130 }, (_, at) => note(`${at}`)))).toHaveLength(128)
})

test('receipts count once for each phone, and not from before their cue', () => {
  const receipt = (clientId: string, receivedAt: number, name = ' Ann\u0007 ') => ({
    clientId,
    name,
    receivedAt,
  })
  // The cue was sent at 100: the receipt of 99 is too early and the one of exactly 100 counts. The
  // second from "b" is a repeat, and "c" has no name left after cleaning.
  const acknowledgements = [receipt('a', 99), receipt('b', 100), receipt('b', 101), receipt('c', 102, '\n')]
  const cues = [note('one'), { ...note('sheet'), kind: 'program' }, note('two')]
  const cleaned = cleanStageAssistant({ cue: { ...delivery, cues }, acknowledgements })
  expect(cleaned?.acknowledgements).toEqual([{ clientId: 'b', name: 'Ann', receivedAt: 100 }])
  expect(cleaned?.cue?.cues?.map(({ id }) => id)).toEqual(['one', 'two'])
  // A single cue stands in `cue` alone; the list only appears when there are at least two.
  expect(cleanStageAssistant({ cue: delivery })?.cue).not.toHaveProperty('cues')
  // Without a usable cue the receipts have nothing to refer to, so they go too.
  expect(cleanStageAssistant({ cue: { ...delivery, cue: null }, acknowledgements })).toEqual({
    cue: null,
    acknowledgements: [],
  })
})

// The level of 9 is capped at 6 and the missing second channel is filled with -60. The 500 samples
// are cut to 384, each lowered from 2 to 1.
test('a frame of the stage display has all its fields, within bounds', () => {
  expect(
    cleanMonitor({ rate: 3, meterDb: [9], waveform: new Array(500).fill(2), title: 'x'.repeat(300) }),
  ).toMatchObject({
    ...{ rate: 2, meterDb: [6, -60], waveform: new Array(384).fill(1), title: 'x'.repeat(256) },
    ...{ theme: 'dark', locale: 'zh', preservePitch: true, notice: null },
  })
  expect(() => cleanMonitor([])).toThrow('监控状态无效')
})

/**
 * The identifier has eight characters, enough to be accepted, while the refusals below try seven.
 * It comes first so that an action can replace it.
 */
const send = (action: Record<string, unknown>, more = {}) =>
  validateAction({ id: 'phone-01', ...action }, state(more))

test('a command keeps what its type needs', () => {
  const extra = { projectId: 'show', trackId: 'song', value: 120, text: 'a', baseText: 'b' }
  // Each type gets the same surplus of fields, so the result shows which ones it drops. Running
  // through `ACTIONS` makes a newly added type fail here until its fields are listed below.
  const all = [...ACTIONS].flatMap((type) => {
    const rest = { deliveryId: 'cue-1', clientId: 'c', name: ' Ann ', durationMs: null, senderName: ' ' }
    // 120 is the duration of the state, so seeking to the very end is allowed; volume ends at 1.
    const value = type === 'volume' ? 1 : 120
    // Here `trackId` names a text card, not a track.
    return send({ ...extra, ...rest, type, value, ...(type === 'editTextCue' && { trackId: 'n' }) })
  })
  expect(Object.fromEntries(all.map(({ id, type, ...fields }) => [type, fields]))).toEqual({
    play: { projectId: 'show', trackId: 'song' },
    pause: {},
    stop: {},
    stopEsc: {},
    next: { projectId: 'show' },
    previous: { projectId: 'show' },
    select: { projectId: 'show', trackId: 'song' },
    project: { projectId: 'show' },
    clearPlayed: { projectId: 'show' },
    seek: { value: 120, trackId: 'song' },
    volume: { value: 1 },
    editTextCue: { projectId: 'show', trackId: 'n', text: 'a', baseText: 'b' },
    'notice-send': { text: 'a', durationMs: null },
    'notice-clear': {},
    'stage-assistant-ack': { deliveryId: 'cue-1', clientId: 'c', name: 'Ann' },
  })
  expect(send({ type: 'play' })).toEqual({ id: 'phone-01', type: 'play' })
  const seek = { type: 'seek', value: 1 }
  // An unknown track is dropped from a seek, whereas `play` and `select` are refused for one.
  expect(send({ ...seek, trackId: 'of another show' })).toEqual({ id: 'phone-01', ...seek })
  // The line breaks bring this to 1004 characters, yet it passes: the limit of 1000 applies after
  // trimming.
  const text = `\r\n${'x'.repeat(1000)}\r\n`
  expect(send({ type: 'notice-send', text, durationMs: 60_000 })).toMatchObject({ text: text.trim() })
})

const edit = { type: 'editTextCue', projectId: 'show', trackId: 'n', text: '', baseText: '' }
const confirm = { type: 'stage-assistant-ack', deliveryId: 'cue-1', clientId: 'c', name: 'Ann' }
const locked = { showLocked: true }

// The third element changes the state, not the command. "toString" exists on every plain object,
// so a careless lookup by name would find it. Two empty project identifiers are equal and still
// don't permit `clearPlayed`. The last name would shrink to "Ann", but its 3 + 30 characters are
// counted before the control characters are removed.
test.each<[refusal: string, action: Record<string, unknown>, state?: Record<string, unknown>]>([
  ['控制指令无效', { type: 'toString' }],
  ['控制指令无效', { type: 'play', id: 'short.1' }],
  ['控制指令无效', { type: 'play', id: 'seven-7' }],
  ['当前电脑暂不支持发送通知，请更新客户端或从主机操作', { type: 'notice-clear' }, { canSendNotice: false }],
  ['请输入 1 至 1000 字的通知内容', { type: 'notice-send', text: 7, durationMs: null }],
  ['无效的通知显示时长', { type: 'notice-send', text: 'a' }],
  ['当前状态不允许编辑文字卡，请在电脑上解锁或退出跟随', edit, locked],
  ['电脑已切换演出，请刷新后重试', edit, { projectId: 'other' }],
  ['文字卡已不存在，请刷新后重试', { ...edit, trackId: 'song' }],
  ['文字内容无效或超过 20,000 字', { ...edit, text: 'x'.repeat(20_001) }],
  ['演出已锁定，请先在电脑解锁', { type: 'project', projectId: 'other' }, locked],
  ['演出已不存在，请刷新列表', { type: 'project', projectId: 'gone' }],
  ['电脑已切换演出，请刷新后重试', { type: 'next', projectId: 'other' }],
  ['电脑已切换演出，请刷新后重试', { type: 'clearPlayed' }],
  ['电脑已切换演出，请刷新后重试', { type: 'clearPlayed', projectId: '' }, { projectId: '' }],
  ['曲目已不存在，请刷新列表', { type: 'select' }],
  ['曲目已不存在，请刷新列表', { type: 'play', trackId: null }],
  ['控制数值超出范围', { type: 'volume', value: 1.0001 }],
  ['控制数值超出范围', { type: 'seek', value: Number.NaN }],
  ['当前没有待确认的提示，请等待电脑发送', confirm, { stageAssistant: { cue: null } }],
  ['提示已更新，请阅读当前提示后再确认', { ...confirm, deliveryId: 'cue-0' }],
  ['请填写 1 至 32 字的台助称呼', { ...confirm, name: `Ann${'\u0007'.repeat(30)}` }],
])('"%s" is the answer to %j', (refusal, action, more) => {
  // An Error is compared by its whole message; a bare string would also match a part of it.
  expect(() => send(action, more)).toThrow(new Error(refusal))
})

// In the first case the round trip is 5040 - 5000 - (30 - 10) = 20, and the offset is (4990 +
// 5010) / 2 = 5000. In the last the phone's side took 50 ms of only 40, which gives a negative
// round trip.
test.each([
  ['a clock that is 5 s ahead', [5000, 10, 30, 5040], { offset: 5000, roundTripMs: 20 }],
  ['the longest way', [0, 0, 0, 60_000], { offset: 30_000, roundTripMs: 60_000 }],
  ['a longer one', [0, 0, 0, 60_001], null],
  ['an answer before the question', [0, 0, 50, 40], null],
])(
  'the clock of the relay, for %s',
  (_, [serverSentAt, clientReceivedAt, clientSentAt, serverReceivedAt], found) => {
    const times = { serverSentAt, clientReceivedAt, clientSentAt, serverReceivedAt } as Record<string, number>
    expect(estimateServerOffset(times as never)).toEqual(found)
  },
)

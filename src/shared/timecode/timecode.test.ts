import { describe, expect, it } from 'vitest'
import { formatTimecode, parseTimecodeOffset, timecodeFrameAt, timecodeSeconds } from './frames'
import { decodeLtcFrame, ltcBitsAt } from './ltc'
import { MtcDecoder, mtcFullFrameAt, mtcQuarterFramesAt } from './mtc'
import { validOutputId } from './output-id'
import { resolveTrackTimecode } from './policy'
import { exactTimecodeRate, RATES, type TimecodeRate } from './rates'

const DROP = 1001 / 30000
const at = (text: string, fps: TimecodeRate) => parseTimecodeOffset(text, fps)!
const labelAt = (position: number, fps: TimecodeRate) => formatTimecode(timecodeFrameAt(position, fps))

describe('labels', () => {
  it.each<[number, TimecodeRate, string]>([
    [1799 * DROP, 29.97, '00:00:59;29'],
    [1800 * DROP, 29.97, '00:01:00;02'],
    [17982 * DROP, 29.97, '00:10:00;00'],
    [-3, 25, '00:00:00:00'],
    [86400, 25, '00:00:00:00'],
    [3599.98, 24, '00:59:59:23'],
  ])('%d s at %d are %s', (position, fps, label) => {
    expect(labelAt(position, fps)).toBe(label)
  })

  it('come back from their seconds, at every rate', () => {
    for (const fps of RATES) {
      for (let count = 0; count < 86400 * 24; count += 997) {
        const frame = timecodeFrameAt(count / exactTimecodeRate(fps), fps)
        expect(timecodeSeconds(frame, fps)).toBe(frame.position)
      }
    }
  })

  it.each<[string, TimecodeRate, number | null]>([
    ['01:00:00:00', 25, 3600],
    [' 01:00:00;00 ', 29.97, 3599.9964],
    ['00:01:00;02', 29.97, 60.06],
    ['00:01:00:01', 29.97, null],
    ['00:10:00:00', 29.97, 599.9994],
    ['01:00:00:25', 25, null],
    ['24:00:00:00', 25, null],
    ['1:00:00:00', 25, null],
    ['01:00:00.00', 25, null],
  ])('"%s" typed at %d is %s', (text, fps, seconds) => {
    const parsed = parseTimecodeOffset(text, fps)
    if (seconds === null) expect(parsed).toBeNull()
    else expect(parsed).toBeCloseTo(seconds, 6)
  })

  it('have no place for broken numbers', () => {
    expect(() => timecodeFrameAt(Number.POSITIVE_INFINITY, 25)).toThrow('Invalid timecode position/rate')
    expect(() => timecodeFrameAt(0, 50 as TimecodeRate)).toThrow('Invalid timecode position/rate')
  })
})

describe('LTC', () => {
  it.each<[TimecodeRate, number[]]>([
    [24, [27]],
    [25, [59]],
    [29.97, [10]],
    [30, [27]],
  ])('has an even number of zeros at %d', (fps, set) => {
    const bits = ltcBitsAt(0, fps)
    expect([...bits.keys()].filter((bit) => bits[bit] === 1 && bit < 64)).toEqual(set)
    for (let frame = 0; frame < 100; frame++) {
      const zeros = ltcBitsAt(frame * 17.3, fps).filter((bit) => bit === 0)
      expect(zeros.length % 2).toBe(0)
    }
  })

  it('is read back one frame later, since it was complete only then', () => {
    for (const fps of RATES) {
      const start = at('19:58:37:21', fps)
      const frame = decodeLtcFrame(ltcBitsAt(start, fps), fps)!
      expect(formatTimecode(frame)).toBe(labelAt(start, fps))
      expect(frame.position - start).toBeCloseTo(1 / exactTimecodeRate(fps), 9)
    }
  })

  it.each<[string, (bits: number[]) => number[]]>([
    ['the drop-frame flag', (bits) => bits.with(10, 1)],
    ['a broken sync word', (bits) => bits.with(78, 1)],
    ['ten as a figure', (bits) => bits.with(17, 1).with(19, 1)],
    ['70 minutes', (bits) => bits.with(40, 1).with(41, 1).with(42, 1)],
    ['79 bits', (bits) => bits.slice(1)],
    ['a 2', (bits) => bits.with(4, 2)],
  ])('refuses %s', (_, spoil) => {
    const sound = Array.from(ltcBitsAt(0, 25))
    expect(decodeLtcFrame(sound, 25)).not.toBeNull()
    expect(decodeLtcFrame(spoil(sound), 25)).toBeNull()
  })
})

describe('MTC', () => {
  const hex = (bytes: number[]) => bytes.map((byte) => byte.toString(16).padStart(2, '0')).join(' ')
  const push = (decoder: MtcDecoder, messages: number[][]) =>
    messages.map((message) => decoder.push(message)).filter((frame) => frame !== null)

  it.each<[string, TimecodeRate, string, string]>([
    ['01:02:03:04', 25, 'f0 7f 7f 01 01 21 02 03 04 f7', '04 10 23 30 42 50 61 72'],
    ['23:59:59:29', 29.97, 'f0 7f 7f 01 01 57 3b 3b 1d f7', '0d 11 2b 33 4b 53 67 75'],
  ])('writes %s at %d', (text, fps, full, quarters) => {
    const position = at(text, fps)
    expect(hex(mtcFullFrameAt(position, fps))).toBe(full)
    expect(
      mtcQuarterFramesAt(position, fps)
        .map(([, data]) => hex([data!]))
        .join(' '),
    ).toBe(quarters)
  })

  it('reads a set of quarter frames two frames after its label, and backwards two before', () => {
    for (const fps of RATES) {
      const start = at('17:41:09:13', fps)
      const pieces = mtcQuarterFramesAt(start, fps)
      const [forward, ...more] = push(new MtcDecoder(), pieces)
      const [backward] = push(new MtcDecoder(), pieces.toReversed())
      expect(more).toEqual([])
      expect(forward).toMatchObject({ fps, running: true, reverse: false })
      expect(formatTimecode(forward!)).toBe(labelAt(start, fps))
      expect(forward!.position).toBeCloseTo(start + 2 / exactTimecodeRate(fps), 9)
      expect(backward).toMatchObject({ reverse: true })
      expect(backward!.position).toBeCloseTo(start - 2 / exactTimecodeRate(fps), 9)
    }
  })

  it('begins anew after a gap, a repetition or a full frame, and in the middle of a set', () => {
    const pieces = mtcQuarterFramesAt(60, 25)
    const decoder = new MtcDecoder()
    expect(push(decoder, pieces.toSpliced(4, 1))).toEqual([])
    expect(push(decoder, pieces)).toHaveLength(1)
    expect(push(decoder, [...pieces.slice(0, 4), ...pieces.slice(3)])).toEqual([])
    expect(push(decoder, [...pieces.slice(3), ...pieces])).toHaveLength(1)
    const full = push(decoder, [...pieces.slice(0, 5), mtcFullFrameAt(61, 25), ...pieces.slice(5)])
    expect(full).toMatchObject([{ running: false, position: 61 }])
  })

  it('ignores everything else', () => {
    const decoder = new MtcDecoder()
    const others = [[], [0x90, 60, 100], [0xf8], [0xf1], [0xf1, 200], mtcFullFrameAt(0, 25).with(6, 200)]
    expect(push(decoder, others)).toEqual([])
  })
})

it.each<[unknown, string, TimecodeRate, object]>([
  [undefined, '01:00:00:00', 25, { enabled: true, offset: 3600, mode: 'inherit' }],
  [{ mode: 'inherit' }, '01:00:00:25', 25, { enabled: false, mode: 'inherit', error: /起点/ }],
  [{ mode: 'custom', start: '00:01:00:00' }, 'nonsense', 25, { enabled: true, offset: 60, mode: 'custom' }],
  [{ mode: 'custom', start: '00:01:00;00' }, '', 29.97, { enabled: false, mode: 'custom', error: /起点/ }],
  [{ mode: 'custom' }, '01:00:00:00', 25, { enabled: false, mode: 'custom', error: /起点/ }],
  [{ mode: 'off' }, '01:00:00:00', 25, { enabled: false, offset: 0, mode: 'off' }],
  [[], '01:00:00:00', 25, { enabled: false, mode: 'off', error: /设置无效/ }],
])('a card with %j takes part as it says', (policy, start, fps, expected) => {
  const { error, ...resolved } = { error: undefined, ...expected } as { error?: RegExp }
  const answer = resolveTrackTimecode(policy, start, fps)
  expect(answer).toMatchObject(resolved)
  if (error) expect(answer.error).toMatch(error)
  else expect(answer).not.toHaveProperty('error')
})

it.each([
  [`winmm:${'0a'.repeat(32)}`, 'win32', true],
  [`winmm:${'0A'.repeat(32)}`, 'win32', false],
  [`alsa:${'0a'.repeat(32)}`, 'linux', true],
  [`alsa:${'0a'.repeat(32)}`, 'win32', false],
  ['coremidi:-1', 'darwin', true],
  ['coremidi:0', 'darwin', false],
  ['coremidi:2147483648', 'darwin', false],
  ['coremidi:00000000001', 'darwin', false],
  [`winmm:${'0a'.repeat(32)}`, 'aix', false],
])('%s names an output on %s: %s', (id, platform, valid) => {
  expect(validOutputId(id, platform)).toBe(valid)
})

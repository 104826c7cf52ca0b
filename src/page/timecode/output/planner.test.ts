import { describe, expect, it } from 'vitest'
import { TimecodeOutputClock, type TransportSnapshot } from './planner'
import { validateLtcOutputRoute } from './route-check'

const PLAYING: TransportSnapshot = {
  trackId: 'song',
  position: 5,
  playing: true,
  playbackRate: 1,
  revision: 0,
  outputLatencySeconds: 0,
}

describe('planner', () => {
  it.each<[string, Partial<TransportSnapshot>, number, boolean]>([
    ['goes along with a deck that tells its place in steps', { position: 5 }, 10, false],
    ['begins anew after a jump', { position: 5.08 }, 10, true],
    ['begins anew when the card turns back', { position: 0 }, 10, true],
    ['begins anew with another card', { position: 5.01, trackId: 'other' }, 10, true],
    ['begins anew after a short seek', { position: 5.02, revision: 1 }, 10, true],
    ['goes on when the sound comes later', { position: 5.01, outputLatencySeconds: 0.01 }, 10, false],
    ['goes on after a hold-up', { position: 5.2 }, 200, false],
    ['says where a pause is', { position: 5.01, playing: false }, 10, true],
  ])('%s', (_, next, ms, locate) => {
    const clock = new TimecodeOutputClock()
    clock.update({ ...PLAYING, position: 4.99 }, 990)
    expect(clock.update(PLAYING, 1000)).toMatchObject({ running: true, locate: true, position: 5 })
    expect(clock.update({ ...PLAYING, ...next }, 1000 + ms).locate).toBe(locate)
    clock.reset()
    expect(clock.update({ ...PLAYING, ...next }, 1001 + ms).locate).toBe(true)
  })

  it('waits for a card that plays and is not heard, and stands with one that is held up', () => {
    const clock = new TimecodeOutputClock()
    const running = [5, 5, 5, 5.02, 5.02, 5.04, ...Array<number>(12).fill(5.04), 5.06].map(
      (position, step) => clock.update({ ...PLAYING, position }, step * 10).running,
    )
    expect(running.indexOf(true)).toBe(3)
    expect(running.lastIndexOf(true)).toBe(18)
    expect(running.indexOf(false, 3)).toBe(16)
  })

  it('runs only at full speed, and never with a latency that can not be made good', () => {
    const clock = new TimecodeOutputClock()
    expect(clock.update({ ...PLAYING, playbackRate: 1.002 }, 0).running).toBe(false)
    expect(clock.update({ ...PLAYING, trackId: null }, 0).running).toBe(false)
    expect(() => clock.update({ ...PLAYING, outputLatencySeconds: 0.2 }, 0)).toThrow('延迟无效')
  })
})

const output = (deviceId: string, groupId = deviceId) => ({
  deviceId,
  groupId,
  kind: 'audiooutput' as const,
  label: deviceId,
})

it.each<[programme: string, ltc: string, refusal: RegExp | null]>([
  ['hall', 'ltc', null],
  ['hall', 'default', /不能使用系统默认输出/],
  ['hall', '', /不能使用系统默认输出/],
  ['hall', 'gone', /已断开/],
  ['gone', 'ltc', /无法确认/],
  ['', 'ltc', /无法确认/],
  ['default', 'ltc', /无法确认/],
  ['hall', 'nameless', /无法确认/],
  ['ltc', 'ltc', /分离/],
  ['hall', 'second port', /分离/],
])('LTC beside a programme on "%s" may leave by "%s" unless %s', (programme, ltc, refusal) => {
  // As Linux lists them: the system's output says nothing about the device behind it.
  const records = [output('default'), output('hall'), output('ltc'), output('nameless', '')]
  const message = validateLtcOutputRoute([...records, output('second port', 'hall')], programme, ltc)
  if (refusal) expect(message).toMatch(refusal)
  else expect(message).toBeNull()
})

it('knows the device behind the system output where the system tells it', () => {
  const records = [output('default', 'desk'), output('desk'), output('ltc')]
  expect(validateLtcOutputRoute(records, 'default', 'ltc')).toBeNull()
  expect(validateLtcOutputRoute(records, 'default', 'desk')).toMatch(/分离/)
})

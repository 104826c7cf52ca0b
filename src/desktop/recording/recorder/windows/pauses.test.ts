import { expect, test } from 'vitest'
import { Pauses } from './pauses'

const RATE = 48_000
const PACKET_SECONDS = 0.01

/** In seconds since the start. */
type Stretch = `${number}-${number}`
const ends = (stretch: Stretch) => stretch.split('-').map(Number) as [from: number, to: number]

interface Take {
  /** When something played. */
  played: Stretch[]
  /** Windows doesn't know the times of its packets. */
  unsure?: boolean
  /** How long after it was played each packet comes. */
  late?: number
  /** The recorder was kept from asking for them. */
  heldUp?: Stretch
  /** How much slower than ours the sound card's clock runs. */
  drift?: number
}

/** The silences in a take of ten seconds, to a tenth of a second, and its length. */
function record({ played, unsure = false, late = 0, heldUp = '0-0', drift = 0 }: Take) {
  const [heldFrom, heldTo] = ends(heldUp)
  const start = 5_000
  const pauses = new Pauses(RATE, start)
  const packets = played.map(ends).flatMap(([from, to]) =>
    Array.from({ length: Math.round((to - from) / PACKET_SECONDS) }, (_, at) => {
      const uneven = at % 3 === 0 ? 0.004 : 0
      return from + at * PACKET_SECONDS * (1 + drift) + uneven
    }),
  )
  const silences: [from: number, to: number][] = []
  let frames = 0
  const write = (silence: number) => {
    const last = silences.at(-1)
    const [begin, end] = [frames / RATE, (frames + silence) / RATE]
    frames += silence
    if (silence > 0 && last?.[1] === begin) last[1] = end
    else if (silence > 0) silences.push([begin, end])
  }
  for (let now = 0; now < 10; now += 0.02) {
    if (now > heldFrom && now < heldTo) continue
    while (packets[0]! + PACKET_SECONDS + late < now) {
      const at = unsure ? null : start + packets[0]!
      write(pauses.before({ frames: PACKET_SECONDS * RATE, at }, start + now))
      frames += PACKET_SECONDS * RATE
      packets.shift()
    }
    write(pauses.until(start + now))
  }
  const told = silences.map((each) => each.map((at) => Math.round(at * 10) / 10).join('-')).join(' ')
  return { seconds: frames / RATE, silences: told }
}

test.each<[string, Take, silences: string]>([
  ['between, before and after sounds', { played: ['1-3', '5-7'] }, '0-1 3-5 7-9.8'],
  ['where nothing ever plays', { played: [] }, '0-9.8'],
  ['never in the middle of a sound', { played: ['0-10'], drift: 0.01 }, ''],
  ['never between packets that all come late', { played: ['0-10'], late: 0.3 }, '0-0.1'],
  ['never for a recorder that was held up', { played: ['0-10'], heldUp: '4-4.9' }, ''],
  ['by our own clock where Windows names no times', { played: ['0-3', '5-10'], unsure: true }, '3-4.8'],
])('silence is written %s', (_, take, silences) => {
  const { seconds, silences: written } = record(take)
  expect(written).toBe(silences)
  expect(Math.abs(seconds - 9.9)).toBeLessThan(0.2)
})

test('a computer that has slept leaves no hour of silence', () => {
  const pauses = new Pauses(RATE, 0)
  expect(pauses.until(3_600)).toBe(0)
  expect(pauses.until(3_601)).toBe(RATE)
})

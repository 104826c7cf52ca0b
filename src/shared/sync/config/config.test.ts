/*
 * Sends one show's settings to another through capture, JSON and apply, and checks what the
 * follower ends up with. Both shows are built so that identifiers and list order differ while the
 * media identifiers agree, which is what pairs their music. The remaining tests cover a follower
 * with fewer capabilities, settings that must be refused, and the reuse of cards that were read
 * before.
 */
import { expect, test } from 'vitest'
import type { AudioTrack, Project, Track } from '../../show/records'
import { category, frozen, note, show, song } from '../../testing/cards'
import { patched } from '../../values'
import type { SettingsRequirements } from '../capabilities'
import { type SyncScope, syncScope } from '../scope'
import { applySyncConfig } from './apply'
import { SettingsReader } from './capture'
import type { SyncConfig } from './records'

const ALL: SettingsRequirements = {
  requiresSequenceMemory: true,
  requiresCueData: true,
  requiresFontScales: true,
  requiresTagLabels: true,
  requiresChannelMode: true,
  requiresStandbyTargets: true,
}
const media = (letter: string) => letter.repeat(64)
const music = (id: string, file: string, fields: Partial<AudioTrack> = {}) =>
  song(id, { mediaId: media(file), ...fields })

/**
 * The assertion holds only for shows that yield a scope; the fixtures here are meant to.
 */
const scopeOf = (project: Project): SyncScope => syncScope(frozen(project))!
/**
 * The trip through JSON drops undefined fields and gives new objects, so nothing can pass by
 * sharing references with the host.
 */
const send = (project: Project, extensions = ALL) =>
  JSON.parse(
    JSON.stringify(new SettingsReader().captureSyncConfig(scopeOf(project), extensions)),
  ) as SyncConfig
const follow = (own: Project, host: Project, extensions = ALL) =>
  applySyncConfig(scopeOf(own), send(host, extensions))
const byId = (project: Project, id: string) => project.tracks.find((track) => track.id === id)!

const rooms = [category('a'), category('b', { isStandby: true }), category('c', { isStandby: true })]
/**
 * The list order is h2, text, h1, but the settings hold the music first: h1 at place 0, h2 at 1,
 * the text card at 2. Their `order` values are therefore 2, 0 and 1. The tests below count on
 * these places.
 */
const host = show(
  [
    music('h2', 'b', {
      title: 'Second',
      categoryId: 'a',
      fadeIn: 3,
      cueIn: 2,
      cueOut: 59.97,
      loop: true,
      jumpToStandby: true,
      standbyCategoryId: 'c',
      tagLabel: 'TAG',
      waveformMarkers: [5],
      waveformMarkerLinks: [{ time: 5, targetId: 'h1' }],
      loudnessMeasurementMediaId: media('b'),
      loudnessAnalysisStatus: 'measured',
      loudnessLufs: -10,
      loudnessTruePeakDb: -1,
      loudnessGainDb: -8,
    }),
    note('text', { noteText: 'Light', noteRuns: [{ text: 'Light' }], categoryId: 'a' }),
    music('h1', 'a', { title: 'First', hasPlayed: true }),
  ],
  { categories: rooms, sequentialTrackIds: ['h1', 'gone'], sequential: true },
)
/**
 * By media, x pairs with h1 and y with h2. The order is the reverse of the host's, and x has a
 * label that h1 lacks.
 */
const own = show([
  music('x', 'a', { hasPlayed: true, waveform: [1], tagLabel: 'OWN' }),
  music('y', 'b', { duration: 59.99, src: '/mine', title: 'Other' }),
])

test('a follower has the host’s show, with files, identifiers and marks of its own', () => {
  const next = follow(own, host)
  // The host's order wins: y comes first and x last, with the host's text card between them.
  expect(next.tracks.map(({ title }) => title)).toEqual(['Second', host.tracks[1]!.title, 'First'])
  expect(next.id).toBe('show')
  // The host's room c is third, so its place 2 must lead to the identifier that the follower has
  // for its third category.
  const [, , room] = next.categories
  expect(byId(next, 'y')).toMatchObject({
    src: '/mine',
    fadeIn: 3,
    cueIn: 2,
    cueOut: 59.99,
    loop: true,
    jumpToStandby: true,
    standbyCategoryId: room!.id,
    tagLabel: 'TAG',
    waveformMarkerLinks: [{ time: 5, targetId: 'x' }],
    loudnessMeasurementMediaId: media('b'),
  })
  // Played marks and waveforms belong to the follower's computer and outlive the takeover.
  expect(byId(next, 'x')).toMatchObject({ hasPlayed: true, waveform: [1] })
  // The host can send labels and h1 has none, so the follower's own label is cleared.
  expect(byId(next, 'x').tagLabel).toBeUndefined()
  // The host's sequence also names `gone`, which is no card of its show and is dropped; h1 becomes
  // x.
  expect(next.sequentialTrackIds).toEqual(['x'])

  // What has been taken over already changes nothing, down to the card.
  const config = send(host)
  const once = applySyncConfig(scopeOf(own), config)
  const twice = applySyncConfig(scopeOf(once), config)
  // Compares identity, not content: a second takeover has to hand back the same card objects.
  expect(twice.tracks.every((track, at) => track === once.tracks[at])).toBe(true)
})

test('what an older follower doesn’t know stays out', () => {
  const config = send(
    { ...host, tracks: host.tracks.map((card) => patched<Track>(card, { categoryId: 'a' })) },
    {},
  )
  // Without the extensions only the first of the two standby rooms is still marked as one.
  expect(config.categories.map(({ isStandby }) => isStandby)).toEqual([false, true, false])
  // This card goes on in room c, which the follower isn't told of, so its jump is switched off as
  // well.
  expect(config.tracks[1]).toMatchObject({ title: 'Second', jumpToStandby: false })
  expect(config.tracks[1]).not.toHaveProperty('tagLabel')
  expect(config).not.toHaveProperty('showData')
  // Unlike a label sent as null, a label that wasn't sent leaves the follower's own in place.
  expect(applySyncConfig(scopeOf(own), config).tracks.find(({ id }) => id === 'x')!.tagLabel).toBe('OWN')
})

test('settings that don’t fit leave the show as it is', () => {
  const good = send(host)
  // Changes one card of otherwise good settings, by its place in them; 1 is h2 and 2 is the text
  // card.
  const change = (fields: object, at = 1): SyncConfig => ({
    ...good,
    tracks: good.tracks.map((card, place) => (place === at ? { ...card, ...fields } : card)) as never,
  })
  // Each entry breaks one rule. Order 1 is already the text card's, category 3 lies behind places
  // 0 to 2, and room 0 is no standby. `Dark!` is as long as `Light`, so a check of lengths alone
  // would let it through. The scope `length` would find a property of the categories array if it
  // were used as an index without conversion to a number.
  const refused: [string, SyncConfig][] = [
    ['a song too few', { ...good, tracks: good.tracks.slice(1) }],
    ['behind the end of the file', change({ cueIn: 60.06 })],
    ['out before in', change({ cueIn: 10, cueOut: 9 })],
    ['a place twice', change({ order: 1 })],
    ['an unknown field', change({ src: '/etc/passwd' })],
    ['an unknown category', change({ category: 3 })],
    ['a room that is none', change({ standbyCategory: 0 })],
    ['no play key', change({ quickPlayKey: 'Mod+Tab' })],
    [
      'a link to itself',
      change({
        cueData: { ...(good.tracks[1] as { cueData: object }).cueData, links: [{ time: 5, target: 1 }] },
      }),
    ],
    ['runs that are another text', change({ noteRuns: [{ text: 'Dark!' }] }, 2)],
    ['measured without a value', change({ loudnessLufs: null })],
    [
      'a sequence scope of nowhere',
      { ...good, sequenceScopes: [{ category: 'length' as never, tracks: null }] },
    ],
  ]
  // The reason is passed as the message, so a failure tells which entry got through.
  for (const [why, config] of refused) {
    expect(() => applySyncConfig(scopeOf(own), config), why).toThrow('同步配置无效')
  }
})

test('a card that hasn’t changed is read only once', () => {
  const reader = new SettingsReader()
  const first = reader.captureSyncConfig(scopeOf(host), ALL)
  const changed = {
    ...host,
    tracks: host.tracks.map((card) => (card.id === 'h1' ? { ...card, fadeIn: 1 } : card)),
  }
  const next = reader.captureSyncConfig(scopeOf(changed as Project), ALL)
  // The changed h1 stands at place 0 in the settings although it is last in the list; the other
  // two must be the very objects of the first capture.
  expect(next.tracks.map((card, at) => card === first.tracks[at])).toEqual([false, true, true])
  // Capturing also refuses values that don't fit, here a fade-in of 61, so a host doesn't send
  // them.
  expect(() => reader.captureSyncConfig(scopeOf(show([music('a', 'a', { fadeIn: 61 })])), ALL)).toThrow()
})

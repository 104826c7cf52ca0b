import { test } from 'vitest'
import { captureSyncFrame } from '../../src/page/sync/host/capture'
import { captureSyncContent, sameContent } from '../../src/page/sync/host/content'
import { SettingsSender } from '../../src/page/sync/host/settings-sender'
import { SharedShows } from '../../src/page/sync/shared-show'
import type { Phrase } from '../../src/shared/editing/quick-phrases'
import type { AudioTrack, Project, Track } from '../../src/shared/show/records'
import { SUPPORTED_CAPABILITIES } from '../../src/shared/sync/capabilities'
import { SettingsReader } from '../../src/shared/sync/config/capture'
import { validSyncFrame } from '../../src/shared/sync/frames'
import { category, show, song } from '../../src/shared/testing/cards'
import { compare } from '../harness/bench'

const CARDS = 3000
const TICK_MS = 50
const FINGERPRINT = 'a'.repeat(64)

const cards = Array.from({ length: CARDS }, (_, index): AudioTrack => {
  const mediaId = ((index * 7919) % CARDS).toString(16).padStart(64, '0')
  return song(`card-${index}`, {
    categoryId: `${index % 6}`,
    slot: index,
    importedAt: 1_700_000_000_000 + index,
    mediaId,
    src: `/media/${mediaId}`,
    loudnessGainDb: -2,
    loudnessLufs: -12,
    loudnessTruePeakDb: -1,
    loudnessMeasurementMediaId: mediaId,
    loudnessAnalysisStatus: 'measured',
    waveformMarkers: [1, 2],
  })
})
let project: Project = show(cards, { categories: Array.from({ length: 6 }, (_, at) => category(`${at}`)) })
const change = (fields: Partial<AudioTrack>) => {
  const tracks = [...project.tracks]
  tracks[1500] = { ...tracks[1500], ...fields } as Track
  project = { ...project, tracks }
}

const shows = new SharedShows()
const sender = new SettingsSender()
const reader = new SettingsReader()
const phrases: Phrase[] = []
const peers = [{ name: 'follower', capabilities: SUPPORTED_CAPABILITIES }]
let revision = 0
let fade = 0

/** All that a host does before something of a changed card leaves the page. */
async function bringUpToDate(): Promise<void> {
  const scope = shows.of(project).scope!
  const there = { peers, followers: 1, settingsRevision: revision }
  const sent = await sender.send({ ...there, scope, phrases, now: 0 }, async () => true)
  revision = sent.revision
  const before = content
  content = captureSyncContent(reader, scope, FINGERPRINT)
  sameContent(before, content)
}
let content = captureSyncContent(reader, shows.of(project).scope!, FINGERPRINT)

compare({
  name: `settings and content of ${CARDS} cards after one of them was edited, beside copying the show`,
  atMost: 1,
  rounds: 25,
  ours: () => {
    fade = (fade + 1) % 50
    change({ fadeIn: fade })
    return bringUpToDate()
  },
  yardstick: () => void structuredClone(project),
})

compare({
  name: 'the same after a card was played for the first time',
  atMost: 1,
  rounds: 25,
  ours: () => {
    change({ hasPlayed: !project.tracks[1500]!.hasPlayed })
    return bringUpToDate()
  },
  yardstick: () => void structuredClone(project),
})

test('what a host tells twenty times a second costs less than a fiftieth of that time', ({ expect }) => {
  const scope = shows.of(project).scope!
  const sounding = cards.slice(0, 5).map(({ id }) => ({
    id,
    bus: 'main',
    position: 10,
    generation: 3,
    phase: 'sounding',
    seeking: false,
    stop: null,
    fadeInUntil: 0,
  }))
  const player = {
    store: {
      get: () => ({
        selection: { primaryId: 'card-1', ids: ['card-1'] },
        playingId: 'card-0',
        activeCategoryId: null,
        volume: 80,
      }),
    },
    ops: { readDecks: () => sounding, scheduledTrack: (track: Track) => track },
  } as unknown as Parameters<typeof captureSyncFrame>[1]
  const joined = [{ read: () => ({ ducked: false, duckPercent: 25, program: null }) }]
  const tick = () => {
    const frame = {
      version: 1,
      fingerprint: FINGERPRINT,
      seekRevision: 0,
      ...captureSyncFrame(scope, player, joined),
    }
    if (!validSyncFrame(frame, scope, FINGERPRINT)) throw new Error('the frame was refused')
    return JSON.stringify(frame)
  }
  for (let warm = 0; warm < 100; warm++) tick()
  const from = performance.now()
  for (let count = 0; count < 1000; count++) tick()
  const took = (performance.now() - from) / 1000
  console.log(`${took.toFixed(3)} ms for each tick, at most ${TICK_MS / 50}`)
  expect(took).toBeLessThan(TICK_MS / 50)
})

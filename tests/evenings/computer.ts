import { createHash } from 'node:crypto'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { PublishedState, RemoteAction, RemoteStatus } from '#shared/remote/records'
import { normalizeSchedule } from '#shared/schedule/document'
import type { PersistedState } from '#shared/show/records'
import { ProScheduler } from '../../src/desktop/schedule/scheduler'
import { SerialQueue } from '../../src/desktop/storage/serial-queue'
import type { Pairing } from '../../src/desktop/sync/pairing/pairing-worker'
import type { PairingSteps } from '../../src/desktop/sync/pairing/steps'
import { ProSync } from '../../src/desktop/sync/service'
import type { TestCables } from '../../src/desktop/sync/testing/cables'
import type { ManualClock } from '../../src/page/testing/clock'
import { createTestDesktop } from '../../src/page/testing/desktop'
import { go } from '../../src/page/testing/player'
import { createSongFiles, idOf, secondsOf, songOf } from './songs'

export const SONGS = [...'abcdef']
/** They come in during the evening. */
export const NEW_SONGS = [...'0123']
const FILES = new Map([...SONGS, ...NEW_SONGS].map((song) => [`/media/${idOf(song)}`, secondsOf(song)]))
const PORT = 18_949
const LOOK_AT_PLANS_MS = 250
const RESPONDS_MS = 2500

const md5 = (text: string) => createHash('md5').update(text).digest('hex')

/** Both have the same code or none: the arithmetic that proves it takes longer than an evening. */
function pairing(): Pairing {
  let own = ''
  const begin = (code: unknown) => {
    own = md5(String(code))
    return own
  }
  const prove = (given: unknown) => {
    if (given !== own) throw new Error('another code')
    return { M2: own, key: own.repeat(2) }
  }
  const steps: PairingSteps = {
    server: ({ code }) => ({ salt: '', B: begin(code) && '' }),
    client: ({ code }) => ({ A: '', M1: begin(code) }),
    serverProof: ({ M1 }) => prove(M1),
    clientProof: ({ M2 }) => prove(M2),
  }
  return { request: async (step, value) => steps[step](value as never) as never, close() {} }
}

interface Options {
  readonly name: string
  readonly address: string
  readonly clock: ManualClock
  readonly cables: TestCables
  readonly library: PersistedState
  readonly songs: Iterable<string>
  readonly preferences: Partial<UiPreferences>
  /** Documents of the subjects, as an earlier run has left them. */
  readonly settings?: Map<string, unknown>
  /** What the desktop half takes to look at a whole song. */
  readonly prepareMs?: number
}

export type Computer = Awaited<ReturnType<typeof openComputer>>

/** The real program of a page with the services of its desktop half that work by the clock. */
export async function openComputer(options: Options) {
  const {
    name,
    address,
    clock,
    cables,
    library,
    songs,
    preferences,
    prepareMs = 10,
    settings = new Map(),
  } = options
  const files = createSongFiles(songs)
  const every = (ms: number, run: () => void) => {
    let stop = () => {}
    const wait = () => {
      stop = clock.timer(ms, () => {
        wait()
        run()
      })
    }
    wait()
    return () => stop()
  }
  const wall = () => Date.UTC(2024, 0, 1) + clock.now()
  let isOpen = true
  /** What the desktop half tells arrives a little later. */
  const emit: typeof desktop.emit = (event, value) => {
    clock.timer(1, () => isOpen && desktop.emit(event, value))
  }

  const sync = new ProSync({
    preferences: { originId: md5(name), deviceName: name, rename: async () => {} },
    media: files.media,
    createPairing: pairing,
    platform: 'linux',
    port: PORT,
    readInterfaces: () => ({}),
    network: cables.plugIn(address),
    clock: { steady: clock.now, wall, after: clock.timer, every },
    events: {
      status: (status) => emit('ombrixProSync.onStatus', status),
      frame: (frame) => emit('ombrixProSync.onFrame', frame),
      content: (generation, value) => emit('ombrixProSync.onContent', { generation, value }),
      stopAll: (generation, value) => emit('ombrixProSync.onStopAll', { generation, value }),
    },
  })
  sync.takeName()
  const scheduler = new ProScheduler({
    changes: new SerialQueue(),
    now: wall,
    persist: async () => {},
    send: (trigger) => emit('ombrixProSchedule.onTrigger', trigger),
    onChange: (status) => emit('ombrixProSchedule.onStatus', status),
  })
  const stopPlans = every(LOOK_AT_PLANS_MS, () => void scheduler.tick())

  let shown: PublishedState | null = null
  const phones = { running: true, lanUrls: [] } as unknown as RemoteStatus
  const desktop = createTestDesktop(library, {
    'ombrixDesktop.inspectAudioAsset': (id) => ({
      ok: true,
      asset: {
        duration: secondsOf(songOf(id)),
        formatLabel: 'MP3',
        waveform: new Array(512).fill(0.5),
        cacheHit: true,
        needsPreparation: false,
        needsSeekIndex: false,
      },
    }),
    // The server can repeat a part of a file once it has looked at all of it.
    'ombrixDesktop.prepareLoop': async (id) => {
      await new Promise<void>((resolve) => void clock.timer(prepareMs, resolve))
      return { sampleRate: 48_000, frames: secondsOf(songOf(id)) * 48_000, seekLag: 0 }
    },
    'ombrixProSync.status': () => sync.status(),
    'ombrixProSync.configure': (options) => sync.configure(options),
    'ombrixProSync.start': (request) => sync.start(request),
    'ombrixProSync.stop': () => sync.stop(),
    'ombrixProSync.takeOver': (reason) => sync.takeOver(reason),
    'ombrixProSync.publish': (frame) => sync.publish(frame),
    'ombrixProSync.setContent': (content) => sync.setContent(content),
    'ombrixProSync.acceptContent': () => sync.acceptContent(),
    'ombrixProSync.contentApplied': (applied) => sync.contentApplied(applied),
    'ombrixProSync.publishStopAll': (stop) => sync.publishStopAll(stop),
    'ombrixProSync.acknowledgeSettings': (revision) => sync.acknowledgeSettings(revision),
    'relays.claimFrame': (generation, at, revision) => sync.claimFrame(generation, at, revision),
    'relays.claimContent': (generation, revision, print) => sync.claimContent(generation, revision, print),
    'relays.claimStopAll': (generation, revision) => sync.claimStopAll(generation, revision),
    'ombrixProSchedule.status': () => scheduler.status(),
    'ombrixProSchedule.ready': (ready) => {
      scheduler.setReady(ready)
      return scheduler.status()
    },
    'ombrixProSchedule.ack': (id, answer) => scheduler.acknowledge(id, answer),
    'ombrixProSettings.get': (key) => settings.get(key) ?? null,
    'ombrixProSettings.set': (key, value) => {
      settings.set(key, value)
      if (key === 'schedule') scheduler.configure(normalizeSchedule(value))
      return { ok: true }
    },
    'ombrixProRemote.getStatus': () => phones,
    'ombrixProRemote.start': () => phones,
    'ombrixProRemote.publishState': (state) => {
      shown = state
      return { ok: true }
    },
    'relays.claimAction': () => true,
    'relays.acknowledgeAction': () => true,
  })
  const player = await go({
    desktop: desktop.bridge,
    preferences,
    clock,
    devices: ['hall', 'ears'],
    files: FILES,
  })
  await player.remote.start(false)

  return {
    name,
    address,
    player,
    desktop,
    sync,
    scheduler,
    files,
    settings,
    /** What phones see. */
    shown: () => shown,
    /** A finger on a phone, whose network takes so many milliseconds. */
    tap(action: object, late = 0) {
      const tappedAt = wall()
      const sent = { id: `phone-${tappedAt}`, ...action } as RemoteAction
      const dispatch = { dispatchId: 'd', tappedAt, expiresAt: tappedAt + RESPONDS_MS, action: sent }
      clock.timer(late, () => isOpen && desktop.emit('relays.action', dispatch))
    },
    end() {
      isOpen = false
      stopPlans()
      player.scope.dispose()
      void sync.dispose()
    },
  }
}

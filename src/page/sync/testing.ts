import type { Project } from '#shared/show/records'
import { SUPPORTED_CAPABILITIES, usableRequirements } from '#shared/sync/capabilities'
import { SettingsReader } from '#shared/sync/config/capture'
import type { SyncContentState } from '#shared/sync/content'
import type { SyncFrame, SyncMeta, SyncRun } from '#shared/sync/frames'
import type { SyncStatus } from '#shared/sync/records'
import { type SyncScope, syncPlaces, syncScope } from '#shared/sync/scope'
import { settingsChunks, settingsDocument } from '#shared/sync/settings'
import type { Answers } from '../bridge/joined'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary } from '../testing/player'
import { syncFingerprint } from './fingerprint'
import { SYNC_OFF } from './status'

const ORIGIN = 'c'.repeat(32)
export const PEER = { name: 'other', capabilities: SUPPORTED_CAPABILITIES }
const project = { originId: ORIGIN, sourceId: 'host-show', name: 'Show', revision: 1 }

export const FOLLOWING: SyncStatus = {
  ...SYNC_OFF,
  role: 'follower',
  authenticated: true,
  connected: true,
  project,
  projectBinding: {
    state: 'following',
    originId: ORIGIN,
    sourceId: 'host-show',
    projectName: 'Show',
    hostProjectName: 'Show',
    revision: 1,
  },
}

/** The host has taken this computer, and says which show it has. */
export const OFFERED: SyncStatus = { ...FOLLOWING, connected: false }

export const LOST: SyncStatus = { ...OFFERED, authenticated: false, error: 'lost' }

/** Music of the host's show is not here yet. */
export const withoutMusic = (state: SyncContentState['state'], hostSilent = false): SyncStatus => ({
  ...OFFERED,
  hostSilent,
  content: {
    state,
    message: '',
    revision: 2,
    fingerprint: '',
    name: '',
    trackCount: 1,
    totalBytes: 1,
    receivedBytes: 0,
  },
})

/** Lets go on whatever has an answer, however many of them follow each other. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 10; turn += 1) await new Promise((resolve) => setTimeout(resolve, 0))
}

/** A player that follows a host, which the test plays; with another `status` it has only joined. */
export async function goAsFollower(
  own: Project,
  hostShow: Project,
  status = FOLLOWING,
  answers: Answers = {},
) {
  const desktop = createTestDesktop(testLibrary([own]), {
    'ombrixProSync.status': () => SYNC_OFF,
    'ombrixProSync.start': () => status,
    'ombrixProSync.stop': () => SYNC_OFF,
    'ombrixProSync.takeOver': (error) => ({ ...LOST, error }),
    'ombrixProSync.acknowledgeSettings': () => {},
    'relays.claimFrame': () => true,
    'relays.claimStopAll': () => true,
    'relays.claimContent': () => true,
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  const versionOf = async (show: Project, contentRevision?: number) => {
    const scope = syncScope(show)!
    const about = { fingerprint: await syncFingerprint(scope), ...(contentRevision && { contentRevision }) }
    return { show, places: syncPlaces(scope), about }
  }
  let version = await versionOf(hostShow)
  void player.sync.start({ role: 'follower', host: '127.0.0.1', code: '123456' })
  await settle()
  await player.advance(0)

  let revision = 0
  let seekRevision = 0
  let globalStopRevision = 0
  const emit = async (frame: Partial<SyncFrame>, ageMs = 0) => {
    const whole = { version: 1, ...version.about, seekRevision, runs: [], ...frame } as SyncFrame
    const at = player.env.wallClock()
    desktop.emit('ombrixProSync.onFrame', {
      project,
      frame: whole,
      ageMs,
      receivedAt: at,
      sourceAt: at - ageMs,
      generation: 1,
      globalStopRevision,
    })
    await player.advance(0)
  }
  const host = {
    emit,
    /** From now on it speaks of this version of its show. */
    async shares(show: Project, contentRevision: number) {
      version = await versionOf(show, contentRevision)
    },
    /** Without `marks` it is an older host, which says less. */
    async settings(show: Project = version.show, marks = usableRequirements({ peers: [PEER] })) {
      revision += 1
      const config = new SettingsReader().captureSyncConfig(syncScope(show) as SyncScope, marks)
      for (const settingsChunk of settingsChunks(settingsDocument(config), revision))
        await emit({ settingsChunk })
    },
    /** What the host does at this moment, by the names of its cards. */
    async plays(
      runs: Record<string, Partial<SyncRun>>,
      {
        primary = Object.keys(runs)[0] ?? null,
        ...meta
      }: Partial<Omit<SyncMeta, 'primary'>> & { primary?: string | null } = {},
      ageMs = 0,
    ) {
      const { places } = version
      const all = Object.entries(runs).map(([id, run]) => ({
        index: places.get(id)!,
        serial: 1,
        position: 0,
        playing: true,
        rate: 1,
        loop: false,
        fadeInUntil: 0,
        ...run,
      }))
      await emit(
        {
          settingsRevision: revision,
          runs: all,
          meta: {
            primary: primary === null ? null : places.get(primary)!,
            selected: null,
            selections: [],
            category: null,
            program: null,
            volume: 100,
            ducked: false,
            duckPercent: 25,
            sequential: false,
            sequentialCategory: null,
            ...meta,
          },
        } as Partial<SyncFrame>,
        ageMs,
      )
    },
    seeks: () => {
      seekRevision += 1
    },
    async stopsAll(fadeSeconds = 0) {
      globalStopRevision += 1
      const stop = { revision: globalStopRevision, fadeSeconds, project }
      desktop.emit('ombrixProSync.onStopAll', { generation: 1, value: stop })
      await settle()
      await player.advance(0.2)
    },
    lost: async () => {
      desktop.emit('ombrixProSync.onStatus', LOST)
      await player.advance(0)
    },
    async silent(hostSilent = true) {
      desktop.emit('ombrixProSync.onStatus', { ...FOLLOWING, hostSilent })
      await player.advance(0)
    },
  }
  return { player, host, desktop }
}

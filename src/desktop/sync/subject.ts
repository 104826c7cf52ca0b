import { join } from 'node:path'
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { SyncContentMedia } from './content/media'
import { PairingWorker } from './pairing/pairing-worker'
import { SyncPreferences } from './preferences'
import { ProSync } from './service'

export function syncSubject(
  context: DesktopContext,
): Subject & { readonly lanFirewallRoute: ProSync['lanFirewallRoute'] } {
  const { host, folders, storage, log, media, emit } = context
  const preferences = new SyncPreferences({
    file: join(folders.project, 'pro-sync-preferences.json'),
    storage,
    log,
  })
  const music = new SyncContentMedia(media.store)
  const sync = new ProSync({
    preferences,
    media: music,
    createPairing: () => new PairingWorker(join(folders.build, 'desktop', 'pairing-worker.js')),
    platform: host.info.platform,
    events: {
      status: (status) => emit('ombrixProSync.onStatus', status),
      frame: (frame) => emit('ombrixProSync.onFrame', frame),
      content: (generation, value) => emit('ombrixProSync.onContent', { generation, value }),
      stopAll: (generation, value) => emit('ombrixProSync.onStopAll', { generation, value }),
    },
  })
  media.pins.push(() => music.pinnedIds())
  // Neither a move of the project nor a clearing of its music gets along with others who use it.
  media.busy.push(() => sync.active)

  return {
    lanFirewallRoute: () => sync.lanFirewallRoute(),
    start: [
      {
        run: async () => {
          await preferences.load()
          sync.takeName()
          host.power.on('suspend', () => sync.sleep())
        },
      },
    ],
    operations: {
      'ombrixProSync.status': () => sync.status(),
      'ombrixProSync.configure': (_, options) => sync.configure(options),
      'ombrixProSync.refreshDiscovery': () => sync.refreshDiscovery(),
      'ombrixProSync.checkLan': (_, peer) => sync.checkLan(peer ?? {}),
      'ombrixProSync.start': (_, options) => sync.start(options),
      'ombrixProSync.stop': () => sync.stop(),
      'ombrixProSync.takeOver': (_, reason) => sync.takeOver(reason),
      'ombrixProSync.publish': (_, frame) => sync.publish(frame),
      'ombrixProSync.setContent': (_, content) => sync.setContent(content),
      'ombrixProSync.acceptContent': () => sync.acceptContent(),
      'ombrixProSync.contentApplied': (_, applied) => sync.contentApplied(applied),
      'ombrixProSync.publishStopAll': (_, stop) => sync.publishStopAll(stop),
      'ombrixProSync.acknowledgeSettings': (_, revision) => sync.acknowledgeSettings(revision),
      'relays.claimFrame': (_, generation, receivedAt, revision) =>
        sync.claimFrame(generation, receivedAt, revision),
      'relays.claimContent': (_, generation, revision, fingerprint) =>
        sync.claimContent(generation, revision, fingerprint),
      'relays.claimStopAll': (_, generation, revision) => sync.claimStopAll(generation, revision),
    },
    // A host without a page would hold its followers and say nothing.
    pageEndings: [
      { on: ['pageGone'], run: () => sync.desert() },
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run: () => sync.configure({ enabled: false }),
        failure: '关闭多机同步失败',
      },
    ],
    closing: { endings: [async () => sync.interruptContent()], queues: [preferences.writes] },
    quit: { steps: [{ run: () => sync.dispose() }] },
  }
}

import { join } from 'node:path'
import { DAMAGED_LINKS } from '#shared/remote/bridge'
import type { DesktopContext } from '../context'
import { serviceAddress } from '../online/service'
import { SecretSeal } from '../storage/sealed'
import type { Subject } from '../subject'
import { loadRemoteCredentials, type RemoteCredentials, saveRemoteCredentials } from './credentials'
import { HandOver } from './hand-over'
import { readPages } from './http/pages'
import { ProRemote } from './service'

/** Phones that steer the show. After a start of the program they wait until the operator lets them in again. */
export function remoteSubject(context: DesktopContext): Subject {
  const { emit, folders, restartGate, storage } = context
  const credentials = {
    file: join(folders.project, 'pro-remote', 'credentials.json'),
    storage,
    seal: new SecretSeal(folders.user, storage),
  }
  let damaged = false
  const handOver = new HandOver({
    page: () => (context.mainWindow && !context.mainWindow.destroyed ? context.mainWindow.page : null),
    isMoving: () => restartGate.active,
    send: (dispatch) => emit('relays.action', dispatch),
  })
  const remote = new ProRemote({
    service: serviceAddress(context),
    readPages: () => readPages(join(folders.build, 'phone')),
    async saveCredentials(fresh: RemoteCredentials) {
      await saveRemoteCredentials(credentials, fresh)
      damaged = false
    },
    onAction: (action, holds) => handOver.send(action, holds),
    onInteraction: (active) => emit('ombrixProRemote.onInteraction', { active }),
    onMonitorInterest: (active) => emit('ombrixProRemote.onMonitorInterest', { active }),
  })

  async function restore(): Promise<void> {
    damaged = true
    remote.restore(await loadRemoteCredentials(credentials))
    damaged = false
  }

  return {
    start: [{ run: restore, failure: DAMAGED_LINKS }],
    operations: {
      'ombrixProRemote.start': (_, options) => {
        // As it stands, since the panel looks for these words.
        if (damaged && options?.renew !== true) throw new Error(DAMAGED_LINKS)
        return remote.start(options)
      },
      'ombrixProRemote.stop': () => remote.stop(),
      'ombrixProRemote.getStatus': () => {
        remote.repeatActivity()
        return remote.status()
      },
      'ombrixProRemote.publishState': (_, state) => remote.publishState(state),
      'ombrixProRemote.publishMonitor': (_, frame) => remote.publishMonitor(frame),
      'relays.claimAction': ({ page }, dispatchId) => handOver.claim(page, dispatchId),
      'relays.acknowledgeAction': ({ page }, dispatchId, result) =>
        handOver.acknowledge(page, dispatchId, result),
    },
    pageEndings: [{ on: ['closed'], run: () => remote.stop() }],
    closing: { queues: [remote.lifecycle] },
    quit: {
      steps: [{ run: () => remote.end() }, { run: () => handOver.end() }],
    },
  }
}

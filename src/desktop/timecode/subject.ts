import { spawn } from 'node:child_process'
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { OWN_GROUP } from '../system/own-group'
import { commandOf, sideProgram } from '../system/side-programs'
import { NativeMtcBridge } from './mtc-bridge'

export function timecodeSubject(context: DesktopContext): Subject {
  const { host, emit } = context
  const program = sideProgram(context, 'ombrix-mtc')
  const mtc = new NativeMtcBridge({
    platform: host.info.platform,
    launch: () => spawn(...commandOf(program, []), { stdio: 'pipe', ...OWN_GROUP }),
    onError: (failure) => emit('ombrixProMtc.onError', failure),
  })
  host.power.on('suspend', () => {
    mtc.stopAll('系统已休眠，MTC 输出已关闭。唤醒后请重新启用。', { tell: true })
  })

  return {
    operations: {
      'ombrixProMtc.list': () => mtc.list(),
      'ombrixProMtc.start': (_, settings) => mtc.start(settings),
      'ombrixProMtc.stop': (_, session) => mtc.stop(session),
      // Its third argument is the moment at which the page sent it.
      'ombrixProMtc.transport': (_, session, snapshot, ...[sentAt]: unknown[]) => {
        mtc.transport(session, snapshot, sentAt)
      },
    },
    pageEndings: [{ on: ['closed', 'documentStart', 'pageGone'], run: () => mtc.stopAll() }],
    quit: { steps: [{ run: () => mtc.dispose() }] },
  }
}

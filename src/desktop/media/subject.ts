import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { endAbandonedImports } from './import/operations'
import { mediaOperations } from './operations'

export function mediaSubject(context: DesktopContext): Subject {
  const { media } = context
  const { store, checks, sessions } = media
  return {
    start: [{ run: () => media.load() }],
    operations: mediaOperations(context),
    pageEndings: [
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run: (page) => endAbandonedImports(media, page),
        failure: '结束导入任务失败',
      },
    ],
    closing: {
      endings: [() => media.endForClose()],
      queues: [store.queue, checks.indexWriter, checks.fineWaveforms, media.loopSounds],
      busy: [() => sessions.nativeActive],
    },
    quit: { steps: [{ run: () => media.dispose() }] },
  }
}

// A process of its own: a network folder that stops answering holds up whoever reads from it, until it is killed.
import { errorCode } from '../storage/files'
import { setLocale } from '../text/localization'
import { runJob, type Telling } from './jobs'
import type { JobReport, JobRequest } from './messages'

process.title = 'Ombrixlive Files'

const PROGRESS_MS = 50

const tell = (report: JobReport) => void process.send?.(report)

function telling(): Telling {
  let told = 0
  return {
    onProgress(done) {
      if (performance.now() - told < PROGRESS_MS) return
      told = performance.now()
      tell({ type: 'progress', done })
    },
    log: (message, error) => tell({ type: 'log', message, error: stackOf(error) }),
  }
}

const stackOf = (error: unknown) => (error instanceof Error && error.stack) || String(error)

process.on('message', async ({ job, input, locale }: JobRequest) => {
  try {
    await setLocale(locale)
    tell({ type: 'done', value: await runJob(job, input, telling()) })
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    tell({ type: 'failed', message, code: errorCode(error), stack: stackOf(error) })
  }
})

// An ordinary end would wait for a read that never comes back.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))

import { abortable, throwIfAborted } from '../jobs/cancellation'
import type { ForeignFiles } from './foreign-files'
import { runJob } from './jobs'

/** Does the same without another process, so that a test needs nothing built. */
export const inThisProcess: ForeignFiles = {
  async run(job, input, { signal, onProgress = () => {} } = {}) {
    throwIfAborted(signal)
    return (await abortable(runJob(job, input, { onProgress, log() {} }), signal)) as never
  },
}

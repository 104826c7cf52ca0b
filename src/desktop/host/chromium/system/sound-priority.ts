import { readdir, readFile } from 'node:fs/promises'
import { raiseThread } from '../../../system/raise-thread'
import { partsOf, SOUND_PROCESS } from './sound-process'

/** Where sound is made and handed on, by the names of the threads. */
const THREADS = [
  { helper: SOUND_PROCESS, names: ['threaded-ml'] },
  { helper: '--type=renderer', names: ['AudioOutputDevi', 'Realtime AudioW'] },
]

/**
 * On Linux the browser leaves some of its audio threads, or for an ordinary user all of them, among all others: on a
 * busy computer the hall would hear holes.
 */
export class SoundPriority {
  readonly #report: (message: string, error?: unknown) => void
  #reported = false

  constructor(report: (message: string, error?: unknown) => void) {
    this.#report = report
  }

  /** Raises the threads that there are now. */
  async raise(profile: string): Promise<void> {
    if (process.platform !== 'linux') return
    for (const { id, line } of await partsOf(profile)) {
      for (const { helper, names } of THREADS) if (line.includes(helper)) await this.#raiseThreads(id, names)
    }
  }

  async #raiseThreads(id: number, names: readonly string[]): Promise<void> {
    const folder = `/proc/${id}/task`
    const threads = await readdir(folder).catch(() => [])
    for (const thread of threads) {
      const name = await readFile(`${folder}/${thread}/comm`, 'utf8').catch(() => '')
      if (!names.includes(name.trim()) || (await isRealTime(`${folder}/${thread}`))) continue
      await raiseThread(id, Number(thread)).catch((error) => {
        if (!this.#reported) this.#report('The threads that carry sound keep their normal priority', error)
        this.#reported = true
      })
    }
  }
}

async function isRealTime(thread: string): Promise<boolean> {
  const status = await readFile(`${thread}/stat`, 'utf8').catch(() => '')
  // The name in front may hold blanks and brackets. Real-time priorities are told as negative ones.
  return Number(status.slice(status.lastIndexOf(')') + 2).split(' ')[15]) < 0
}

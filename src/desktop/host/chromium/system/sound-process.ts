import { once } from 'node:events'
import { readdir, readFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** Marks the browser's sound process among its helpers. */
export const SOUND_PROCESS = '--utility-sub-type=audio.mojom.AudioService'

export interface BrowserPart {
  readonly id: number
  /** Its command line. */
  readonly line: string
}

/** The processes of the browser with this profile; on Linux only. */
export async function partsOf(profile: string): Promise<BrowserPart[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  // Of each process of the computer no more than this: a card may be about to start.
  const lines = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')))
  return lines
    .map((line, at) => ({ id: Number(ids[at]), line }))
    .filter(({ line }) => line.includes(`--user-data-dir=${profile}`))
}

const LOOK_MS = 500
/** A service that was started anew answers sooner. */
const RETURN_LIMIT_MS = 10_000

/**
 * The browser's sound process looks for the system's sound service only when it starts: one that comes later, or was
 * started anew, would never be heard. On Linux only.
 */
export class SoundProcess {
  readonly #profile: () => string
  readonly #service: string | null

  constructor(profile: () => string, environment: NodeJS.ProcessEnv) {
    this.#profile = profile
    this.#service = serviceSocket(environment)
  }

  /** For a player that was started before the service. */
  async awaitService(): Promise<void> {
    if (process.platform !== 'linux' || (await this.#serviceAnswers())) return
    await this.#untilServiceAnswers(Number.POSITIVE_INFINITY)
    await this.#end()
  }

  /** For a service that was lost. Started without it, the process would take the bare sound cards, and stay with them. */
  async renew(): Promise<void> {
    if (process.platform !== 'linux') return
    await this.#untilServiceAnswers(RETURN_LIMIT_MS)
    await this.#end()
  }

  async #untilServiceAnswers(limitMs: number): Promise<void> {
    for (let waited = 0; waited < limitMs && !(await this.#serviceAnswers()); waited += LOOK_MS) {
      await sleep(LOOK_MS, undefined, { ref: false })
    }
  }

  /** True as well where nobody can tell. */
  async #serviceAnswers(): Promise<boolean> {
    if (!this.#service) return true
    const connection = connect(this.#service)
    try {
      await once(connection, 'connect')
      return true
    } catch {
      return false
    } finally {
      connection.destroy()
    }
  }

  /** The browser starts another one at once. */
  async #end(): Promise<void> {
    for (const { id, line } of await partsOf(this.#profile())) {
      if (line.includes(SOUND_PROCESS)) process.kill(id, 'SIGKILL')
    }
  }
}

/** Where PulseAudio listens, or PipeWire in its place; null when only they know it. */
function serviceSocket({ PULSE_SERVER, XDG_RUNTIME_DIR }: NodeJS.ProcessEnv): string | null {
  if (PULSE_SERVER) return PULSE_SERVER.match(/^(?:unix:)?(\/.*)$/)?.[1] ?? null
  return XDG_RUNTIME_DIR ? join(XDG_RUNTIME_DIR, 'pulse', 'native') : null
}

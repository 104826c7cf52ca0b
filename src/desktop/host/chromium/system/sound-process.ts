import { readdir, readFile } from 'node:fs/promises'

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

/**
 * Ends the sound process of the browser with this profile; the browser starts another one at once. On Linux it
 * never finds back to a sound service that was started anew, and every card would play on unheard.
 */
export async function endSoundProcess(profile: string): Promise<void> {
  if (process.platform !== 'linux') return
  for (const { id, line } of await partsOf(profile)) {
    if (line.includes(SOUND_PROCESS)) process.kill(id, 'SIGKILL')
  }
}

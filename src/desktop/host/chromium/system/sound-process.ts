import { readdir } from 'node:fs/promises'
import { processFacts } from '../../../system/process-facts.mjs'

/** Marks the browser's sound process among its helpers. */
export const SOUND_PROCESS = '--utility-sub-type=audio.mojom.AudioService'

/** The processes of the browser with this profile whose command line has the mark; on Linux only. */
export async function helpersOf(profile: string, mark: string): Promise<number[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number)
  const lines = await Promise.all(ids.map(async (id) => (await processFacts(id))?.line ?? ''))
  return ids.filter((_, at) => [`--user-data-dir=${profile}`, mark].every((one) => lines[at]!.includes(one)))
}

/**
 * Ends the sound process of the browser with this profile; the browser starts another one at once. On Linux it
 * never finds back to a sound service that was started anew, and every card would play on unheard.
 */
export async function endSoundProcess(profile: string): Promise<void> {
  if (process.platform !== 'linux') return
  for (const id of await helpersOf(profile, SOUND_PROCESS)) process.kill(id, 'SIGKILL')
}

import { readdir } from 'node:fs/promises'
import { processFacts } from '../../../system/process-facts.mjs'

/**
 * Ends the sound process of the browser with this profile; the browser starts another one at once. On Linux it
 * never finds back to a sound service that was started anew, and every card would play on unheard.
 */
export async function endSoundProcess(profile: string): Promise<void> {
  if (process.platform !== 'linux') return
  const marks = [`--user-data-dir=${profile}`, '--utility-sub-type=audio.mojom.AudioService']
  for (const id of await readdir('/proc')) {
    if (!/^\d+$/.test(id)) continue
    const line = (await processFacts(Number(id)))?.line
    if (line && marks.every((mark) => line.includes(mark))) process.kill(Number(id), 'SIGKILL')
  }
}

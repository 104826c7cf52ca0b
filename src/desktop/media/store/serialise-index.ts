import type { MediaFiles } from './records'

const TURN_MS = 4
const nextTurn = () => new Promise<void>((resolve) => setImmediate(resolve))

/**
 * The index as text. It can have 20 MB, and the same event loop feeds the music that is playing: so
 * the entries are written one by one, and the loop gets its turn every few milliseconds.
 */
export async function serialiseIndex(files: MediaFiles): Promise<string> {
  const parts: string[] = []
  let turn = performance.now()
  for (const [id, entry] of Object.entries(files)) {
    parts.push(`${JSON.stringify(id)}:${JSON.stringify(entry)}`)
    if (performance.now() - turn < TURN_MS) continue
    await nextTurn()
    turn = performance.now()
  }
  return `{"version":1,"files":{${parts.join(',')}}}`
}

import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { AudioTrack, PersistedState, Project } from '../../src/shared/show/records'

const run = promisify(execFile)

/** A card with a steady tone of its own pitch, by which a recording tells it from the others. */
export type ToneCard = { name: string; hertz: number; seconds: number } & Partial<AudioTrack>

/** Puts a show with its music into a data folder, as an earlier run of the player would have left it. */
export async function prepareShow(
  folder: string,
  cards: readonly ToneCard[],
  fields: Partial<Project> = {},
): Promise<void> {
  await mkdir(join(folder, 'media'), { recursive: true })
  const importedAt = new Date().toISOString()
  const files: Record<string, object> = {}
  const tracks: AudioTrack[] = []
  for (const [slot, { name, hertz, seconds, ...more }] of cards.entries()) {
    const file = join(folder, `${name}.wav`)
    const tone = `sine=frequency=${hertz}:duration=${seconds}:sample_rate=48000`
    await run('ffmpeg', [
      '-loglevel',
      'error',
      '-y',
      '-f',
      'lavfi',
      '-i',
      tone,
      '-af',
      'volume=3',
      '-ac',
      '2',
      file,
    ])
    const bytes = await readFile(file)
    const id = createHash('sha256').update(bytes).digest('hex')
    const storedName = `${id}.wav`
    await copyFile(file, join(folder, 'media', storedName))
    const sourceName = `${name}.wav`
    files[id] = {
      ...{ id, storedName, sourceName, mimeType: 'audio/wav' },
      ...{ size: bytes.length, lastModified: Date.now(), importedAt },
    }
    tracks.push({
      ...{
        id: name,
        title: name,
        fileName: sourceName,
        format: 'WAV',
        categoryId: 'category',
        color: 'teal',
      },
      ...{ duration: seconds, fadeIn: 0, fadeOut: 0, cueIn: 0, cueOut: 0, loop: false, solo: true },
      ...{ status: 'ready' as const, mediaId: id, slot },
      ...more,
    })
  }
  const data: PersistedState = {
    version: 1,
    projects: [
      {
        id: 'show',
        name: '演出',
        categories: [{ id: 'category', name: '开场', color: '#11a99a' }],
        tracks,
        ...fields,
      },
    ],
    activeProjectId: 'show',
    activeCategoryId: null,
    selectedId: null,
    volume: 100,
    outputDeviceId: 'default',
    uiScale: 100,
    columns: 3,
    gridRows: 3,
  }
  await writeFile(join(folder, 'state.json'), JSON.stringify({ version: 1, data }))
  await writeFile(join(folder, 'media-index.json'), JSON.stringify({ version: 1, files }))
}

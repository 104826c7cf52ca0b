import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'
import type { UiPreferences } from '../../src/shared/preferences/ui-preferences'
import type { AudioTrack, PersistedState, Project, Track } from '../../src/shared/show/records'

/** A card with a steady tone of its own pitch, by which a recording tells it from the others. */
export type ToneCard = {
  name: string
  hertz: number
  seconds: number
  factor?: number
  /** Frames of the file in a second. */
  rate?: number
} & Partial<AudioTrack>

/**
 * Puts a show with its music into a data folder, as an earlier run of the player would have left it. Cards among the
 * further fields come beside the music.
 */
export async function prepareShow(
  folder: string,
  cards: readonly ToneCard[],
  { tracks: more = [], ...fields }: Partial<Project> = {},
): Promise<void> {
  const music = new StoredMusic(folder)
  const tracks: Track[] = [...more]
  for (const [slot, { name, hertz, seconds, factor, rate, ...more }] of cards.entries()) {
    const mediaId = await music.add(name, toneFile(hertz, seconds, factor, rate))
    tracks.push(musicCard(name, { duration: seconds, mediaId, slot, ...more }))
  }
  const categories = [{ id: 'category', name: '开场', color: '#11a99a' }]
  await writeLibrary(folder, [{ id: 'show', name: '演出', categories, tracks, ...fields }])
  await music.writeIndex()
  await writePreferences(folder, { doubleClickPlay: true })
}

const STEREO_BYTES = 4

/**
 * Whole periods fit into each second, so a long file is one second again and again. The factor makes a quiet tone
 * louder, up to full scale at 8.
 */
function toneFile(hertz: number, seconds: number, factor = 3, rate = 48_000): Buffer {
  const second = Buffer.alloc(rate * STEREO_BYTES)
  for (let frame = 0; frame < rate; frame++) {
    const sample = Math.round(4095 * factor * Math.sin((2 * Math.PI * hertz * frame) / rate))
    second.writeInt16LE(sample, frame * STEREO_BYTES)
    second.writeInt16LE(sample, frame * STEREO_BYTES + 2)
  }
  const samples = Buffer.alloc(Math.round(seconds * rate) * STEREO_BYTES, second)
  return wavFile([formatChunk({ rate }), chunk('data', samples)])
}

/** A card that is ready to play, in the category "category". */
export function musicCard(name: string, fields: Partial<AudioTrack>): AudioTrack {
  return {
    id: name,
    title: name,
    fileName: `${name}.wav`,
    format: 'WAV',
    categoryId: 'category',
    color: 'teal',
    duration: 0,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    loop: false,
    solo: true,
    status: 'ready',
    ...fields,
  }
}

const TYPES = { wav: 'audio/wav', mp3: 'audio/mpeg', m4a: 'audio/mp4', ogg: 'audio/ogg' } as const

/** The media store of a data folder. */
export class StoredMusic {
  readonly #folder: string
  readonly #files: Record<string, object> = {}

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Answers the file's identifier for the cards. */
  async add(name: string, data: Buffer, kind: keyof typeof TYPES = 'wav'): Promise<string> {
    const id = createHash('sha256').update(data).digest('hex')
    const storedName = `${id}.${kind}`
    await mkdir(join(this.#folder, 'media'), { recursive: true })
    await writeFile(join(this.#folder, 'media', storedName), data)
    this.#files[id] = {
      id,
      storedName,
      sourceName: `${name}.${kind}`,
      mimeType: TYPES[kind],
      size: data.length,
      lastModified: Date.now(),
      importedAt: new Date().toISOString(),
    }
    return id
  }

  async writeIndex(): Promise<void> {
    const index = { version: 1, files: this.#files }
    await writeFile(join(this.#folder, 'media-index.json'), JSON.stringify(index))
  }
}

export async function writeLibrary(
  folder: string,
  projects: readonly Project[],
  fields: Partial<PersistedState> = {},
): Promise<void> {
  const data: PersistedState = {
    version: 1,
    projects,
    activeProjectId: projects[0]!.id,
    activeCategoryId: null,
    selectedId: null,
    volume: 100,
    outputDeviceId: 'default',
    uiScale: 100,
    columns: 3,
    gridRows: 3,
    ...fields,
  }
  await writeFile(join(folder, 'state.json'), JSON.stringify({ version: 1, data }))
}

/** As the operator left them; the language has to be among them. */
export async function writePreferences(folder: string, preferences: Partial<UiPreferences>): Promise<void> {
  const record = { locale: 'zh', theme: 'light', ...preferences }
  await writeFile(join(folder, 'ui-preferences.json'), JSON.stringify(record))
}

import { createWriteStream } from 'node:fs'
import { mkdir, rm, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { addAbortSignal, type Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { VIDEO_SOUND, validName } from '#shared/songs/names'
import type { WorkFile } from '../../jobs/work-folders'
import { errorCode, renameFresh } from '../../storage/files'
import { isDiskFull } from '../../storage/write-failure'
import { problem } from '../problem'
import { transferPacer } from '../transfer-pacer'
import { PARTIAL, PROCESSING } from './restore'
import { DISK_SHORT, type SongInboxSlot } from './room'

/** Takes the sound out of a video, into a folder of its own below `tempRoot`. */
export type ExtractSound = (
  video: string,
  options: { tempRoot: string; maxOutputBytes: number; signal: AbortSignal },
) => Promise<WorkFile>

export interface SongKinds {
  readonly types: ReadonlySet<string>
  readonly videoTypes: ReadonlySet<string>
}

export interface Incoming {
  readonly name: string
  readonly isVideo: boolean
  /** What the song is called in the inbox. */
  readonly storedName: string
}

/** Decides by its name alone what a phone is about to send. */
export function incomingSong(name: string, { types, videoTypes }: SongKinds): Incoming {
  const isVideo = validName(name, videoTypes)
  if (!isVideo && !validName(name, types)) throw problem(415, '请选择支持的音频或视频，并检查文件名')
  const storedName = isVideo ? basename(name, extname(name)) + VIDEO_SOUND : name
  if (!validName(storedName, types)) throw problem(415, '请缩短文件名后重新上传')
  return { name, isVideo, storedName }
}

export interface ReceiveOptions {
  readonly body: Readable
  readonly size: number
  readonly folder: string
  readonly slot: SongInboxSlot
  readonly signal: AbortSignal
  readonly isPlaying: () => boolean
  readonly extractAudio: ExtractSound
  /** The video is here, and its sound is being taken out. */
  readonly onExtracting: () => void
}

/** Writes a song into its new folder; answers its size. It has its name only once it is whole. */
export async function receiveSong(song: Incoming, options: ReceiveOptions): Promise<number> {
  const { folder, signal } = options
  signal.throwIfAborted()
  await mkdir(folder, { mode: 0o700 })
  const partial = join(folder, PARTIAL)
  const size = song.isVideo ? await receiveVideo(song, partial, options) : options.size
  if (!song.isVideo) await writeBody(partial, options)
  signal.throwIfAborted()
  await renameFresh(partial, join(folder, song.storedName))
  return size
}

async function writeBody(path: string, { body, size, signal, isPlaying }: ReceiveOptions): Promise<void> {
  addAbortSignal(signal, body)
  await pipeline(
    // After a failure the phone must still hear why, on the same connection.
    body.iterator({ destroyOnReturn: false }),
    transferPacer(isPlaying, size),
    createWriteStream(path, { flags: 'wx', mode: 0o600 }),
  )
}

async function receiveVideo({ name }: Incoming, partial: string, options: ReceiveOptions): Promise<number> {
  const { folder, slot, signal, extractAudio, onExtracting } = options
  const processing = join(folder, PROCESSING)
  await mkdir(processing, { mode: 0o700 })
  const video = join(processing, name)
  await writeBody(video, options)
  onExtracting()
  const sound = await extractAudio(video, {
    tempRoot: processing,
    maxOutputBytes: slot.inboxBytes,
    signal,
  })
  try {
    signal.throwIfAborted()
    const { size } = await stat(sound.path)
    if (size === 0) throw problem(422, '此视频的音轨为空，无法导入')
    if (size > slot.inboxBytes) throw problem(413, '提取出的音频超过收件箱可用空间或单文件上限')
    await renameFresh(sound.path, partial)
    return size
  } finally {
    await sound.cleanup()
    await rm(processing, { recursive: true, force: true })
  }
}

const UNUSABLE = new Set(['no_audio', 'empty_audio', 'invalid_video', 'invalid_audio', 'unsupported_audio'])
const NO_TOOL = new Set(['extractor_unavailable', 'native_worker_unavailable', 'extraction_timeout'])

/** What went wrong, as the phone is told; what is none of its business stays as it is. */
export function toldToPhone(error: unknown): unknown {
  const code = errorCode(error) ?? ''
  const { message } = error as Error
  if (UNUSABLE.has(code)) return problem(422, message, error)
  if (code === 'extraction_size_limit') return problem(413, message, error)
  if (isDiskFull(error)) return problem(507, DISK_SHORT, error)
  if (NO_TOOL.has(code)) return problem(503, '电脑暂时无法提取音轨，请联系音控师后重试', error)
  return error
}

import { open, stat } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'
import { audioInputArgs } from '../../jobs/audio-input'
import { abortable, throwIfAborted } from '../../jobs/cancellation'
import { audioError, MediaError } from '../../jobs/errors'
import type { OutputRoom } from '../../jobs/output-room'
import { OutputTail } from '../../jobs/output-tail'
import { startAudioProcess } from '../../jobs/tool-process'
import { type WorkFile, withOutput } from '../../jobs/work-folders'
import { ID3_HEAD_BYTES, id3Length } from '../checks/id3-tag'
import { readingRanges } from '../checks/positioned-reads'
import { copyImportFile } from '../store/import-files'
import type { FlacFrameProof } from '../store/records'

export interface ProducerOptions {
  ffmpegPath: string
  tempRoot: string
  signal?: AbortSignal
  timeoutMs?: number
  killGraceMs?: number
}

type Pass = Omit<ProducerOptions, 'tempRoot'> & { timeoutMs: number; timeoutMessage: string }

/** One run of FFmpeg that writes a file into a work folder. */
export async function runHelper(
  args: readonly string[],
  output: { path: string; room: OutputRoom },
  pass: Pass,
): Promise<void> {
  const errors = new OutputTail()
  try {
    const job = startAudioProcess({
      ...pass,
      args: [...args, ...output.room.args, output.path],
      outputFolder: dirname(output.path),
      stdio: ['ignore', 'ignore', 'pipe'],
      onStderr: (chunk) => errors.push(chunk),
    })
    const { code } = await job.promise
    throwIfAborted(pass.signal)
    if (code !== 0) {
      throw audioError('无法完整解码此音频，请检查文件是否损坏、加密或使用了不支持的编码', 'invalid_audio')
    }
  } catch (error) {
    if (error instanceof MediaError) error.details = String(errors)
    throw error
  }
}

/** Only the first audio stream, without names, times and versions of the tool. */
export const PLAIN_SOUND = [
  ...'-map 0:a:0 -vn -sn -dn -map_metadata -1 -map_chapters -1'.split(' '),
  ...'-fflags +bitexact -flags:a +bitexact'.split(' '),
]

function requireAbsolute(...paths: string[]): void {
  if (!paths.every(isAbsolute)) throw audioError('无效的本地音频路径')
}

const FORMS = {
  /** 32-bit float, sample for sample. */
  wav: '-c:a pcm_f32le -rf64 auto -f wav',
  /** A fifth of that: it travels with packages, and to other computers. */
  flac: '-c:a flac -sample_fmt s16 -f flac',
} as const

/**
 * The sound, decoded. With `allowRecovery` a few damaged packets are let pass, and their gaps filled, so that every
 * position fits the source.
 */
export async function convertForPlayback(
  source: string,
  options: ProducerOptions & { allowRecovery?: boolean; form?: keyof typeof FORMS },
): Promise<WorkFile> {
  const { tempRoot, allowRecovery = false, form = 'wav', signal } = options
  requireAbsolute(source, options.ffmpegPath)
  const output = { root: tempRoot, prefix: 'compatible-', fileName: `audio.${form}`, signal } as const
  return withOutput(output, (path, room) =>
    runHelper(
      [
        ...'-hide_banner -nostdin -loglevel error -max_error_rate'.split(' '),
        ...[allowRecovery ? '0.005' : '0', '-threads', '1'],
        ...audioInputArgs(source),
        ...PLAIN_SOUND,
        ...(allowRecovery ? ['-af', 'aresample=async=1:first_pts=0'] : []),
        ...`-threads 1 -filter_threads 1 ${FORMS[form]}`.split(' '),
      ],
      { path, room },
      { timeoutMs: 30 * 60_000, ...options, timeoutMessage: '音频兼容处理超时，请稍后重试' },
    ),
  )
}

/**
 * The same MPEG frames in a container with an index of them, by which the page seeks exactly. It lies there in
 * fragments: of one piece with an edit list, the browser would drop the first 23 ms of the music.
 */
export async function remuxForSeeking(source: string, options: ProducerOptions): Promise<WorkFile> {
  const { tempRoot, signal } = options
  requireAbsolute(source, options.ffmpegPath)
  const output = { root: tempRoot, prefix: 'seekable-', fileName: 'audio.m4a', signal } as const
  return withOutput(output, (path, room) =>
    runHelper(
      [
        ...'-hide_banner -nostdin -loglevel error -threads 1'.split(' '),
        ...audioInputArgs(source),
        ...PLAIN_SOUND,
        ...'-c:a copy -movflags +empty_moov+delay_moov -frag_duration 2000000 -f mp4'.split(' '),
      ],
      { path, room },
      { timeoutMs: 10 * 60_000, ...options, timeoutMessage: '音频定位索引建立超时，请稍后重试' },
    ),
  )
}

const HEADER_BYTES = 26
/** The low half of this byte and the four after it hold the number of samples. */
const COUNT_AT = 21
const COUNT_LIMIT = 2 ** 36

/** The same FLAC, but declaring the number of samples that it was proven to hold. */
export async function correctFlacForPlayback(
  source: string,
  options: Pick<ProducerOptions, 'tempRoot' | 'signal'> & {
    correction: Pick<FlacFrameProof, 'actualFrames' | 'declaredFrames'>
  },
): Promise<WorkFile> {
  const { tempRoot, signal } = options
  const { actualFrames, declaredFrames } = options.correction
  const isCorrection =
    Number.isSafeInteger(actualFrames) &&
    Number.isSafeInteger(declaredFrames) &&
    actualFrames > 0 &&
    actualFrames < declaredFrames &&
    declaredFrames < COUNT_LIMIT
  if (!isCorrection) throw audioError('FLAC 采样数无效，请重新检查素材', 'invalid_audio')

  const output = { root: tempRoot, prefix: 'compatible-', fileName: 'audio.flac', signal } as const
  return withOutput({ ...output, writtenByTool: false }, async (path) => {
    await copyImportFile(source, path, await abortable(stat(source), signal), { signal })
    const { size } = await stat(path)
    const { startsAt, header } = await readingRanges(path, size, signal, async (file) => {
      const tag = id3Length(await file.read(0, ID3_HEAD_BYTES))
      return { startsAt: tag, header: await file.read(tag, HEADER_BYTES) }
    })
    if (header.length < HEADER_BYTES) throw audioError('FLAC 文件头不完整', 'invalid_audio')
    const copy = await open(path, 'r+')
    try {
      if (declaredCount(header) !== declaredFrames) {
        throw audioError('兼容处理期间素材发生变化，请重新导入', 'source_changed')
      }
      const high = header.readUInt8(COUNT_AT) & 0xf0
      header.writeUInt8(high | Math.floor(actualFrames / 2 ** 32), COUNT_AT)
      header.writeUInt32BE(actualFrames % 2 ** 32, COUNT_AT + 1)
      for (let at = COUNT_AT; at < HEADER_BYTES; ) {
        throwIfAborted(signal)
        const { bytesWritten } = await copy.write(header, at, HEADER_BYTES - at, startsAt + at)
        if (bytesWritten === 0) throw audioError('FLAC 播放副本写入失败', 'preparation_unavailable')
        at += bytesWritten
      }
    } finally {
      await copy.close()
    }
  })
}

/** The number of samples that a FLAC's first bytes declare; null when they are no such header. */
function declaredCount(header: Buffer): number | null {
  const isStreamInfo = (header.readUInt8(4) & 0x7f) === 0 && header.readUIntBE(5, 3) === 34
  if (header.toString('latin1', 0, 4) !== 'fLaC' || !isStreamInfo) return null
  return (header.readUInt8(COUNT_AT) & 15) * 2 ** 32 + header.readUInt32BE(COUNT_AT + 1)
}

import { rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, extname, isAbsolute, join } from 'node:path'
import { VIDEO_DEMUXERS } from '#shared/media/formats'
import type { ForeignFiles } from '../../foreign/foreign-files'
import type { Seen } from '../../foreign/look'
import { abortable, isCanceled, throwIfAborted } from '../../jobs/cancellation'
import { audioError, MediaError } from '../../jobs/errors'
import { type OutputRoom, outputRoom, toldNoRoom } from '../../jobs/output-room'
import { OutputTail } from '../../jobs/output-tail'
import { startAudioProcess, type ToolOptions } from '../../jobs/tool-process'
import { cleanupAudioOutput, makeJobFolder, protectAudioOutput, type WorkFile } from '../../jobs/work-folders'
import { errorCode } from '../../storage/files'
import { DISK_FULL } from '../../storage/write-failure'
import { damaged, LENGTH_TOLERANCE_SECONDS } from '../checks/declared-length'

const MAX_LOG_BYTES = 64 * 1024
const DEFAULT_TIMEOUT_MS = 30 * 60_000
const PROBE_TIMEOUT_MS = 60_000
export interface VideoSoundOptions {
  foreign: ForeignFiles
  ffmpegPath: string
  tempRoot?: string
  signal?: AbortSignal
  killGraceMs?: number
  timeoutMs?: number
  /** The most bytes that the caller can take. */
  maxOutputBytes?: number
}

export interface VideoSound extends WorkFile {
  fileName: string
}

type Pass = Pick<ToolOptions, 'ffmpegPath' | 'signal' | 'killGraceMs' | 'timeoutMs' | 'outputFolder'>

async function runFfmpeg(args: string[], pass: Pass): Promise<{ stdout: string; stderr: string }> {
  const stdout = new OutputTail(MAX_LOG_BYTES)
  const stderr = new OutputTail(MAX_LOG_BYTES)
  try {
    const job = startAudioProcess({
      ...pass,
      args,
      timeoutMessage: '视频音频提取超时，请检查文件后重试',
      timeoutCode: 'extraction_timeout',
      onStdout: (chunk) => stdout.push(chunk),
      onStderr: (chunk) => stderr.push(chunk),
    })
    const { code } = await job.promise
    throwIfAborted(pass.signal)
    if (toldNoRoom(String(stderr))) throw audioError(DISK_FULL, 'extraction_size_limit')
    if (code !== 0) throw audioError('视频无法读取或音轨无法解码', 'invalid_video')
    return { stdout: String(stdout), stderr: String(stderr) }
  } catch (error) {
    const failure = errorCode(error) === 'preparation_unavailable' ? asExtractorFailure(error) : error
    if (failure instanceof MediaError) failure.details = String(stderr)
    throw failure
  }
}

function asExtractorFailure(error: unknown): MediaError {
  const { message, toolGone } = error as MediaError
  const failure = audioError(message, 'extractor_unavailable', error)
  if (toolGone) failure.toolGone = toolGone
  return failure
}

/** Only the local file, opened by the demuxer of its extension: it can't name any other source. */
const localInputArgs = (source: string, demuxer: string, options: readonly string[] = []) => [
  '-hide_banner',
  '-nostdin',
  '-y',
  '-threads',
  '1',
  '-protocol_whitelist',
  'file',
  '-f',
  demuxer,
  ...options,
  '-i',
  source,
]

const FIRST_AUDIO = /^ +Stream #0:\d+(?:\[[^\]]+\])?(?:\([^)]*\))?: Audio:\s*([^\s,]+)/m

interface Probe {
  codec: string
  /** Of the whole file; 0 when it doesn't say. */
  seconds: number
}

const DURATION = /^ {2}Duration: (\d+):(\d\d):(\d\d\.\d+)/m

/** The codec of the first audio stream, which must give some sound. */
async function probeFirstAudio(source: string, demuxer: string, pass: Pass): Promise<Probe> {
  const probe =
    '-map 0:a:0 -vn -sn -dn -t 0.1 -map_metadata -1 -map_chapters -1 -progress pipe:1 -nostats -f null -'
  let output: { stdout: string; stderr: string }
  try {
    output = await runFfmpeg([...localInputArgs(source, demuxer), ...probe.split(' ')], pass)
  } catch (error) {
    const details = error instanceof MediaError ? (error.details ?? '') : ''
    if (errorCode(error) === 'invalid_video' && NO_STREAM.test(details)) {
      throw audioError('此视频没有音轨，无法导入', 'no_audio', error)
    }
    throw error
  }
  if (!timesOf(output.stdout).some((time) => time > 0))
    throw audioError('此视频的音轨为空，无法导入', 'empty_audio')
  const input = output.stderr.split(/\r?\n(?=Output #0,)/)[0] ?? ''
  const [hours = 0, minutes = 0, seconds = 0] = (DURATION.exec(input) ?? []).slice(1).map(Number)
  return {
    codec: FIRST_AUDIO.exec(input)?.[1]?.toLowerCase() ?? 'unknown',
    seconds: (hours * 60 + minutes) * 60 + seconds,
  }
}

/** Reads the last seconds of every picture and sound stream, and says how much of them there is. */
const READ_END = '-map 0:v? -map 0:a? -c copy -progress pipe:1 -nostats -f null -'.split(' ')

/**
 * A film whose download broke off still names its full length, and gives what it has without a word. In a whole
 * one the picture goes on when the sound is over.
 */
async function requireEnd(source: string, demuxer: string, pass: Pass): Promise<void> {
  const { stdout } = await runFfmpeg(
    [...localInputArgs(source, demuxer, ['-sseof', '-3']), ...READ_END],
    pass,
  )
  if (!timesOf(stdout).some((time) => time > 0)) throw damaged()
}

const timesOf = (progress: string) =>
  [...progress.matchAll(/^out_time_us=(\d+)/gm)].map(([, time]) => Number(time))

const NO_STREAM = /matches no streams|does not contain any stream|no audio streams/i

/** Without names, times and versions of the tool: two extractions of one video give the same bytes. */
const PLAIN_SOUND = [
  ...'-loglevel error -max_error_rate 0.005 -map 0:a:0 -vn -sn -dn'.split(' '),
  ...'-map_metadata -1 -map_metadata:s:a -1 -map_chapters -1'.split(' '),
  ...'-fflags +bitexact -flags:a +bitexact'.split(' '),
  ...['-metadata', 'encoder=', '-metadata:s:a', 'encoder=', '-metadata:s:a', 'handler_name='],
]
const COPY = ['-c:a', 'copy']
const ENCODE = '-af aresample=async=1:first_pts=0 -c:a aac -b:a 256k -threads 1'.split(' ')

/** Failures of a copied stream that encoding it would not mend. */
const FINAL = new Set([
  'extraction_size_limit',
  'extraction_timeout',
  'extractor_unavailable',
  'import_canceled',
  'invalid_audio',
  'native_worker_unavailable',
])

/** A hole in a Matroska file costs some seconds, which would be silent. Whole ones have no such number in them. */
const HOLE = / EBML number/

/** Writes the first audio stream of a local video to an M4A file, which the caller has to clean up. */
export async function extractVideoAudio(source: string, options: VideoSoundOptions): Promise<VideoSound> {
  const { ffmpegPath, signal, killGraceMs, maxOutputBytes } = options
  const asked = options.timeoutMs ?? 0
  const timeoutMs = Number.isFinite(asked) && asked > 0 ? asked : DEFAULT_TIMEOUT_MS
  throwIfAborted(signal)
  if (maxOutputBytes !== undefined && !(Number.isSafeInteger(maxOutputBytes) && maxOutputBytes > 0)) {
    throw audioError('提取音频可用空间不足', 'extraction_size_limit')
  }
  if (!isAbsolute(ffmpegPath)) {
    throw audioError('音频提取组件未安装，请重新安装软件', 'extractor_unavailable')
  }
  if (!isAbsolute(source)) throw audioError('仅支持导入本地视频文件', 'invalid_source')
  const extension = extname(source)
  const demuxer = VIDEO_DEMUXERS[extension.toLowerCase()]
  if (!demuxer) throw audioError('不支持此视频格式', 'unsupported_type')

  const { path: video, size } = await lookAtVideo(source, options)
  const folder = await makeJobFolder(options.tempRoot ?? tmpdir(), 'ombrix-audio-')
  const path = join(folder, 'audio.m4a')
  const cleanup = () => rm(folder, { recursive: true, force: true })
  const pass = { ffmpegPath, signal, killGraceMs, timeoutMs, outputFolder: folder }
  const probing = { ...pass, timeoutMs: Math.min(timeoutMs, PROBE_TIMEOUT_MS) }
  const write = async (sound: string[], room: OutputRoom) => {
    const { stderr } = await runFfmpeg(
      [
        ...localInputArgs(video, demuxer),
        ...PLAIN_SOUND,
        ...sound,
        ...room.args,
        ...['-movflags', '+faststart', '-f', 'ipod', path],
      ],
      pass,
    )
    if (HOLE.test(stderr)) throw damaged(stderr)
  }
  try {
    await protectAudioOutput(folder, signal)
    const room = await outputRoom(folder, maxOutputBytes)
    const { codec, seconds } = await probeFirstAudio(video, demuxer, probing)
    try {
      await write(codec === 'aac' ? COPY : ENCODE, room)
    } catch (error) {
      const isFinal = FINAL.has(errorCode(error) ?? '') || (error as MediaError).toolGone
      if (codec !== 'aac' || isFinal) throw error
      await rm(path, { force: true })
      await write(ENCODE, room)
    }
    room.require(await checkedSize(path, options))
    const sound = await probeFirstAudio(path, 'mov', probing)
    if (sound.codec !== 'aac') throw audioError('提取后的音频编码不受播放器支持', 'unsupported_audio')
    // Of a WMV file without its end the tool tells no length, and of an AVI file only that of what is there.
    if (seconds === 0 || demuxer === 'avi') {
      const whole = { path: video, size, seconds: sound.seconds }
      await options.foreign.run('requireWholeLength', whole, { signal })
    }
    if (seconds - sound.seconds > LENGTH_TOLERANCE_SECONDS) await requireEnd(video, demuxer, probing)
    return { path, fileName: `${basename(source, extension)}.m4a`, cleanup }
  } catch (error) {
    await cleanupAudioOutput(cleanup, error)
    throw error
  }
}

async function lookAtVideo(source: string, { foreign, signal }: VideoSoundOptions): Promise<Seen> {
  try {
    const video = await foreign.run('look', source, { signal })
    if (video.isFile) return video
  } catch (error) {
    if (isCanceled(error)) throw error
    throw audioError('无法读取此视频文件', 'invalid_source', error)
  }
  throw audioError('无法读取此视频文件', 'invalid_source')
}

async function checkedSize(
  path: string,
  { signal, maxOutputBytes = Number.POSITIVE_INFINITY }: VideoSoundOptions,
): Promise<number> {
  const status = await abortable(
    stat(path).catch(() => null),
    signal,
  )
  if (status && status.size > maxOutputBytes) {
    throw audioError('提取出的音频超过收件箱可用空间或单文件上限', 'extraction_size_limit')
  }
  if (!status?.isFile() || status.size === 0) {
    throw audioError('此视频未能提取出有效音频', 'empty_audio')
  }
  return status.size
}

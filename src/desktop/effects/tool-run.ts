import { audioInputArgs } from '../jobs/audio-input'
import { audioError } from '../jobs/errors'
import { toldNoRoom } from '../jobs/output-room'
import { OutputTail } from '../jobs/output-tail'
import { startAudioProcess } from '../jobs/tool-process'
import { DISK_FULL } from '../storage/write-failure'

const LIMIT_MS = 30 * 60_000
const REPORT_BYTES = 65_536
const FAILURE_CHARACTERS = 1500

export interface ToolRun {
  ffmpegPath: string
  path: string
  /** What follows the input, beginning with the sound that is taken. */
  args: readonly string[]
  /** The marked folder into which it writes. */
  outputFolder?: string
  signal: AbortSignal
  /** Hears the report as it comes, cut anywhere; when it throws, the run ends with that error. */
  onReport?: (chunk: Buffer) => void
}

/** Runs FFmpeg once on one thread, and answers the end of its report. */
export async function runTool({ path, args, onReport, ...rest }: ToolRun): Promise<string> {
  const report = new OutputTail(REPORT_BYTES)
  const { promise } = startAudioProcess({
    ...rest,
    args: [...'-hide_banner -nostdin -threads 1 -loglevel info'.split(' '), ...audioInputArgs(path), ...args],
    stdio: ['ignore', 'ignore', 'pipe'],
    timeoutMs: LIMIT_MS,
    timeoutMessage: '音频处理超时，请先缩短音频后重试',
    startMessage: '音频处理组件无法启动',
    onStderr: (chunk) => {
      report.push(chunk)
      onReport?.(chunk)
    },
  })
  const { code } = await promise
  const text = String(report)
  if (toldNoRoom(text)) throw audioError(DISK_FULL)
  if (code === 0) return text
  throw audioError(`音频处理失败：${text.slice(-FAILURE_CHARACTERS)}`)
}

/** A run over the first sound track that writes no file, only its report. */
export const reportOf = (filter: string): string[] => [
  ...'-map 0:a:0 -vn -sn -dn'.split(' '),
  '-filter_threads',
  '1',
  '-af',
  filter,
  '-f',
  'null',
  '-',
]

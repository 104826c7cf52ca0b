import type { SongTags } from '#shared/lyrics/online'
import { audioInputArgs } from '../../jobs/audio-input'
import { startAudioProcess } from '../../jobs/tool-process'

const LIMIT_MS = 2600
const MAX_OUTPUT = 65_536
const MAX_CHARACTERS = 120
/** Tags of the file stand four blanks deep; those of a stream stand deeper. */
const TAG = /^ {4}(title|artist)\s*:\s*(.{1,240})$/i

/** The file's own title and artist, out of what FFmpeg tells about it before it would begin to work. */
export function tagsIn(report: string): SongTags {
  const tags: { title?: string; artist?: string } = {}
  for (const line of report.split(/\r?\n/)) {
    if (/^(Stream mapping|Output #0)/.test(line)) break
    const [, name, value = ''] = TAG.exec(line) ?? []
    const field = name?.toLowerCase() as keyof SongTags | undefined
    if (!field || tags[field] !== undefined) continue
    if (!/\p{Cc}/u.test(value) && [...value].length <= MAX_CHARACTERS) tags[field] = value.trim()
  }
  return tags
}

/** Decodes nothing, so it is done in a moment, also while music plays. */
export async function readTags(ffmpegPath: string, path: string, signal: AbortSignal): Promise<SongTags> {
  const report: Buffer[] = []
  const count = () => {
    let bytes = 0
    return ({ length }: Buffer) => {
      bytes += length
      if (bytes > MAX_OUTPUT) throw new Error('Too much is told')
    }
  }
  const [countOutput, countReport] = [count(), count()]
  const { promise } = startAudioProcess({
    ffmpegPath,
    args: [
      ...'-nostdin -hide_banner -v info'.split(' '),
      ...audioInputArgs(path),
      ...'-map 0:a:0 -vn -sn -dn -t 0 -c copy -f null pipe:1'.split(' '),
    ],
    timeoutMs: LIMIT_MS,
    signal,
    onStdout: countOutput,
    onStderr: (chunk) => {
      countReport(chunk)
      report.push(chunk)
    },
  })
  const { code } = await promise
  return code === 0 ? tagsIn(Buffer.concat(report).toString('utf8')) : {}
}

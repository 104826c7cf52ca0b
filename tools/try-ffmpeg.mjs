import { spawnSync } from 'node:child_process'
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Says what is wrong with an FFmpeg. A note in the folder remembers those that work, since trying one takes a while. */
export function tryFfmpeg(ffmpeg, folder, warn = console.warn) {
  const note = join(folder, 'tried-ffmpeg')
  if (readLines(note).includes(ffmpeg)) return
  const notices = noticesDamage(ffmpeg)
  if (notices === null) {
    warn(`This FFmpeg does not work, so that no music can be checked: ${ffmpeg}`)
    return
  }
  if (!notices) warn(`This FFmpeg does not notice damaged music, so that its check lets it pass: ${ffmpeg}`)
  mkdirSync(folder, { recursive: true })
  appendFileSync(note, `${ffmpeg}\n`)
}

function readLines(file) {
  try {
    return readFileSync(file, 'utf8').split('\n')
  } catch {
    return []
  }
}

/**
 * Whether this FFmpeg tells a damaged file from an intact one; null when it can't even make one. Some releases round
 * the share of damaged packets down to none, and nothing on their command line changes that.
 */
function noticesDamage(ffmpeg) {
  const folder = mkdtempSync(join(tmpdir(), 'tone-'))
  const tone = join(folder, 'tone.aac')
  const run = (...args) => spawnSync(ffmpeg, ['-nostdin', '-loglevel', 'quiet', ...args]).status
  try {
    if (run('-f', 'lavfi', '-i', 'sine=duration=5', tone) !== 0) return null
    const bytes = readFileSync(tone)
    const middle = bytes.length >> 1
    bytes.fill(0x55, middle, middle + 1000)
    writeFileSync(tone, bytes)
    return run('-max_error_rate', '0', '-i', tone, '-f', 'null', '-') !== 0
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Whether this FFmpeg tells a damaged file from an intact one. Some releases round the share of damaged
 * packets down to none, and nothing on their command line changes that.
 */
export function noticesDamage(ffmpeg) {
  const folder = mkdtempSync(join(tmpdir(), 'tone-'))
  const tone = join(folder, 'tone.aac')
  const run = (...args) => spawnSync(ffmpeg, ['-nostdin', '-loglevel', 'quiet', ...args]).status
  try {
    run('-f', 'lavfi', '-i', 'sine=duration=5', tone)
    const bytes = readFileSync(tone)
    const middle = bytes.length >> 1
    bytes.fill(0x55, middle, middle + 1000)
    writeFileSync(tone, bytes)
    return run('-max_error_rate', '0', '-i', tone, '-f', 'null', '-') !== 0
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

import type { SystemVolume } from '#shared/system/bridge'
import { ask } from './system-programs'

export type RunScript = (line: string) => Promise<string>

/** Runs one line in the scripting tool of macOS. */
const runAppleScript: RunScript = (line) =>
  ask('/usr/bin/osascript', ['-e', line], { limitMs: 8000, largestOutput: 1024 })

const unsupported: SystemVolume = { supported: false, volume: null }

const percent = (value: number) => Math.min(100, Math.max(0, Math.round(value)))

/** The computer's own output volume, which only macOS lets a program set; the page falls back to its own. */
export function systemVolume(platform: string, run: RunScript = runAppleScript) {
  return {
    async get(): Promise<SystemVolume> {
      if (platform !== 'darwin') return unsupported
      try {
        const answer = await run('output volume of (get volume settings)')
        // An output without a volume control answers "missing value".
        const volume = answer === '' ? Number.NaN : Number(answer)
        return Number.isFinite(volume) ? { supported: true, volume: percent(volume) } : unsupported
      } catch {
        return unsupported
      }
    },
    async set(value: unknown): Promise<SystemVolume> {
      if (platform !== 'darwin') return unsupported
      const volume = percent(Number(value))
      if (!Number.isFinite(volume)) throw new Error('无效的系统音量')
      try {
        await run(`set volume output volume ${volume}`)
        return { supported: true, volume }
      } catch {
        return unsupported
      }
    },
  }
}

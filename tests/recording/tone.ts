import { type ChildProcess, spawn } from 'node:child_process'

/** How loud FFmpeg's tone is on each of two channels. */
export const TONE = 0.125 * Math.SQRT1_2

/** Another program of this computer that plays a tone of 440 Hz; answers how it ends. */
export function playTone(environment: Record<string, string>, output: string, volume = 1): () => void {
  const source = `sine=frequency=440:sample_rate=48000,volume=${volume}`
  const player = `ffmpeg -loglevel quiet -re -f lavfi -i ${source} -f s16le -ac 2 - | pacat --device=${output} --rate=48000 --format=s16le`
  const child: ChildProcess = spawn('sh', ['-c', player], {
    env: { ...process.env, ...environment },
    stdio: 'ignore',
    detached: true,
  })
  return () => process.kill(-child.pid!, 'SIGKILL')
}

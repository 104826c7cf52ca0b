import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { record } from './record'

// A program of its own, so that a busy player never tears a recording. It answers in lines of JSON.
const say = (value: object) => process.stdout.write(`${JSON.stringify(value)}\n`)

/** The player asks for the end, or is gone. */
function asked(): Promise<unknown> {
  const lines = createInterface({ input: process.stdin })
  const word = new Promise<void>((resolve) => {
    lines.on('line', (line) => line.trim() === 'stop' && resolve())
    lines.once('close', resolve)
  })
  return Promise.race([word, once(process, 'SIGTERM'), once(process, 'SIGINT')])
}

const { systemSound } =
  process.platform === 'win32' ? await import('./windows/sound') : await import('./linux/sound')
const [command, path, output, program] = process.argv.slice(2)
// Whoever listened is gone; what was recorded is completed all the same.
process.stdout.on('error', () => {})
if (command === '--devices') {
  const outputs = await systemSound.listOutputs()
  say(outputs.map(({ uid, name, isDefault }) => ({ uid, name, isDefault })))
} else if (command === '--record' && path && output !== undefined) {
  const allBut = Number(program)
  const wanted = allBut > 0 ? { allBut } : { output }
  process.exitCode = await record(path, wanted, { sound: systemSound, say, stop: asked() })
  process.stdin.destroy()
} else {
  console.error('Usage: ombrix-record --devices | --record FILE OUTPUT [PROGRAM TO LEAVE OUT]')
  process.exitCode = 2
}

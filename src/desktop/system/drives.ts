import { ask } from './system-programs'

/**
 * Asked by a process of its own: a network drive whose server is gone holds up whoever looks at it, and the music is
 * read here.
 */
const FIND = `
  const { stat } = require('node:fs')
  for (const letter of 'ABCDEFGHIJKLMNOPQRSTUVWXYZ') {
    stat(letter + ':\\\\', (error) => error || process.stdout.write(letter))
  }
  setTimeout(process.exit, 500).unref()
`

/** The drives of Windows that answer within half a second, such as "D:\". */
export async function findDrives(): Promise<string[]> {
  const letters = await ask(process.execPath, ['-e', FIND], { limitMs: 3_000 })
  return [...letters].sort().map((letter) => `${letter}:\\`)
}

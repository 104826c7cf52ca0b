import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { getPriority } from 'node:os'
import { expect, test } from 'vitest'
import { SoundPriority } from './sound-priority'

const mayRaise = process.platform === 'linux' && process.getuid?.() === 0

test.runIf(mayRaise)('raises what carries sound in this browser, and nothing else', async () => {
  /** Stands for a thread of the browser: the first one of a process has its name. */
  const helper = async (name: string, profile: string) => {
    const script = `echo ${name} > /proc/$$/comm; echo; read line`
    const marks = [`--user-data-dir=${profile}`, '--utility-sub-type=audio.mojom.AudioService']
    const child = spawn('sh', ['-c', script, 'sh', ...marks])
    await once(child.stdout, 'data')
    return child
  }
  const helpers = await Promise.all([
    helper('threaded-ml', '/演出/browser'),
    helper('HangWatcher', '/演出/browser'),
    helper('threaded-ml', '/another/browser'),
  ])
  const before = getPriority()
  await new SoundPriority(() => {}).raise('/演出/browser')
  const priorities = helpers.map(({ pid }) => getPriority(pid))
  for (const { stdin } of helpers) stdin.end()
  expect(priorities).toEqual([-11, before, before])
})

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeHost } from '../host/fake'
import { recordingSubject } from './subject'

test('on Windows the default output is recorded without what the browser and its helpers play', async () => {
  const user = await mkdtemp(join(tmpdir(), 'recording-'))
  onTestFinished(() => rm(user, { recursive: true, force: true }))
  const recorder = join(user, 'recorder.js')
  await writeFile(recorder, 'process.stderr.write(process.argv.slice(4).join()); process.exitCode = 1')
  const emit = vi.fn()
  const { host } = createFakeHost({ platform: 'win32', systemRelease: '10.0.22631' })
  const media = { sounding: { get: () => false, subscribe: () => {} }, busy: [], unstored: [] }
  const environment = { OMBRIX_RECORD: recorder }
  const context = { host, media, emit, environment, folders: { user, build: user } }
  const { operations } = recordingSubject(context as never)
  await operations!['ombrixRecording.start']!({} as never, '')
  const failed = { state: 'failed', message: `,${host.soundParent()}` }
  await vi.waitFor(
    () => expect(emit).toHaveBeenLastCalledWith('ombrixRecording.onStatus', expect.objectContaining(failed)),
    { timeout: 10_000 },
  )
})

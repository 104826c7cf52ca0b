import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { SongTransferState } from '#shared/songs/records'
import { temporaryFolder } from '../../testing/folder'
import { SongTransfer, type SongTransferOptions } from '../song-transfer'

export const LOOPBACK = { name: 'lo', address: '127.0.0.1', netmask: '255.0.0.0' }

/** The service with a page of three words, in a network that holds this computer alone. */
export async function openService(options: Partial<SongTransferOptions> = {}) {
  const folder = await temporaryFolder()
  const pageFolder = join(folder, 'page')
  await mkdir(pageFolder)
  for (const name of ['index.html', 'too-old.js', 'phone.js', 'phone.css'])
    await writeFile(join(pageFolder, name), name)
  const states: SongTransferState[] = []
  const transfer = new SongTransfer({
    root: join(folder, 'song-inbox'),
    pageFolder,
    types: new Set(['.mp3', '.m4a']),
    videoTypes: new Set(['.mov']),
    extractAudio: () => Promise.reject(new Error('no tool')),
    network: { readEntries: () => [LOOPBACK] },
    onChange: (state) => states.push(state),
    ...options,
  })
  onTestFinished(() => void transfer.stop())
  const song = async (name: string, content: Buffer) => {
    const path = join(folder, name)
    await writeFile(path, content)
    return { mediaId: 'a'.repeat(64), name, path, size: content.length }
  }
  return { transfer, states, song }
}

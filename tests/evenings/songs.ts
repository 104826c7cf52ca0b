import type { FileHandle } from 'node:fs/promises'
import type { SyncContentMedia } from '../../src/desktop/sync/content/media'

/** Songs have names of one letter, and their files the same letter 64 times. */
export const idOf = (song: string) => song.repeat(64)
export const secondsOf = (song: string) => 6 + ((Number.parseInt(song, 16) * 7) % 17)
/** Of a file's address or identifier. */
export const songOf = (file: string) => file.split('/').at(-1)![0]!

const BYTES = 2000

/** The songs that a computer holds, without a disk. */
export function createSongFiles(songs: Iterable<string>) {
  const held = new Set([...songs].map(idOf))
  const facts = (id: string) => ({
    id,
    fileName: `${songOf(id)}.mp3`,
    extension: '.mp3',
    mimeType: 'audio/mpeg',
    size: BYTES,
  })
  const media: Partial<SyncContentMedia> = {
    pin: () => () => {},
    describe: async (ids) => ids.map(facts),
    open: async () =>
      ({
        read: async (buffer: Buffer, _: number, bytesRead: number) => ({ buffer, bytesRead }),
        close: async () => {},
      }) as unknown as FileHandle,
    has: async ({ id }) => held.has(id),
    requireSpace: async () => {},
    receive: async ({ id }) => ({
      write: async () => {},
      async finish() {
        held.add(id)
        return { ...facts(id), name: songOf(id), lastModified: 1, url: `/media/${id}` }
      },
      abort: async () => {},
    }),
  }
  return { held, media: media as SyncContentMedia }
}

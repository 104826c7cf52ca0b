import { open } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { suffixOf } from '#shared/songs/names'
import type { SongTurn } from '#shared/songs/records'
import { problem } from '../problem'
import type { SharedSongFile, SongTransferSession } from '../session'
import { transferPacer } from '../transfer-pacer'

const MAX_AT_ONCE = 3

/** Whether a phone may fetch its next song now. It keeps that place until it comes for the song. */
export function turnToFetch(id: string, { line, responses }: SongTransferSession): SongTurn {
  const others = line.ask(id) + responses.size
  return { before: Math.max(0, others + 1 - MAX_AT_ONCE), arrived: false }
}

/** Sends one song as it stands in the store. */
export async function sendSong(
  response: ServerResponse,
  { responses }: SongTransferSession,
  { name, path, size }: SharedSongFile,
  isPlaying: () => boolean,
): Promise<void> {
  if (responses.size > MAX_AT_ONCE) throw problem(429, '当前取歌人数较多，请稍后重试')
  const file = await open(path)
  try {
    const status = await file.stat()
    if (!status.isFile() || status.size !== size) throw problem(410, '文件已变更，请重新分享')
    response.writeHead(200, {
      'Content-Length': size,
      'Content-Type': 'application/octet-stream',
      'Content-Disposition': dispositionOf(name),
    })
    await pipeline(file.createReadStream({ autoClose: false }), transferPacer(isPlaying, size), response)
  } finally {
    await file.close()
  }
}

/** The whole name for those who read it, and a plain one for old browsers. */
export function dispositionOf(name: string): string {
  const plain = `audio${suffixOf(name).replace(/[^a-z0-9.]/g, '')}`
  const whole = encodeURIComponent(name).replace(
    /['()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return `attachment; filename="${plain}"; filename*=UTF-8''${whole}`
}

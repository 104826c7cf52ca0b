import { createHash, randomUUID } from 'node:crypto'
import { mkdir, open, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { Announcement, MessageBlock } from '#shared/online/records'
import { isMissing, renameFresh } from '../storage/files'
import type { Requester } from './requester'

const IMAGE_LIMIT = 2 * 1024 * 1024
/** Also what a killed program has left unfinished. */
const NAME = /^[a-f0-9]{64}\.(?:png|jpg|webp)(?:\.[a-f0-9-]{36}\.tmp)?$/
const TYPES: Readonly<Record<string, string>> = { png: 'image/png', jpg: 'image/jpeg', webp: 'image/webp' }

interface PictureOptions {
  folder: string
  /** Of the service. */
  address: string
  request: Requester
}

/** The pictures of announcements, each named by the digest of its bytes: another picture has another name. */
export class AnnouncementPictures {
  readonly #options: PictureOptions

  constructor(options: PictureOptions) {
    this.#options = options
  }

  /** The message with its pictures in it; fails when one is missing. */
  async prepareImages(message: Announcement, network: boolean): Promise<Announcement> {
    const settled = await Promise.allSettled(message.blocks.map((block) => this.#prepare(block, network)))
    const blocks = settled.map((result) => {
      if (result.status === 'rejected') throw result.reason
      return result.value
    })
    return { ...message, blocks }
  }

  /** Deletes all pictures but those of the given messages. */
  async pruneImages(messages: readonly (Announcement | null)[]): Promise<void> {
    const kept = new Set(
      messages.flatMap((message) =>
        (message?.blocks ?? []).map((block) => (block.type === 'image' ? basename(block.src) : '')),
      ),
    )
    const { folder } = this.#options
    const names = await readdir(folder).catch((error) => {
      if (isMissing(error)) return []
      throw error
    })
    const unused = names.filter((name) => NAME.test(name) && !kept.has(name))
    await Promise.all(unused.map((name) => rm(join(folder, name), { force: true })))
  }

  async #prepare(block: MessageBlock, network: boolean): Promise<MessageBlock> {
    if (block.type !== 'image') return block
    const name = basename(block.src)
    const bytes = (await this.#stored(name)) ?? (await this.#download(block.src, name, network))
    return { ...block, src: `data:${TYPES[extname(name).slice(1)]};base64,${bytes.toString('base64')}` }
  }

  async #stored(name: string): Promise<Buffer | null> {
    try {
      const file = await open(join(this.#options.folder, name))
      try {
        const { size } = await file.stat()
        const bytes = size <= IMAGE_LIMIT ? await file.readFile() : null
        return bytes && isNamed(bytes, name) ? bytes : null
      } finally {
        await file.close()
      }
    } catch {
      return null
    }
  }

  async #download(src: string, name: string, network: boolean): Promise<Buffer> {
    if (!network) throw new Error('Incomplete image cache')
    const { address, request, folder } = this.#options
    const { status, data } = await request({ url: address + src, maxBytes: IMAGE_LIMIT })
    if (status !== 200 || !isNamed(data, name)) throw new Error('Image mismatch')
    await mkdir(folder, { recursive: true })
    const file = join(folder, name)
    const unfinished = `${file}.${randomUUID()}.tmp`
    try {
      await writeFile(unfinished, data, { mode: 0o600 })
      await renameFresh(unfinished, file)
    } finally {
      await rm(unfinished, { force: true })
    }
    return data
  }
}

const isNamed = (bytes: Buffer, name: string) =>
  name.startsWith(createHash('sha256').update(bytes).digest('hex'))

/*
 * Turns chosen paths into parsed lyrics documents within fixed limits. A path goes through a visit
 * that either walks a folder, which visits its entries in turn, or reads, decodes and parses one
 * file and then accepts its document. Two kinds of error steer this: an ordinary one costs just
 * the entry it came from, while a Stop passes through all levels and ends the read with the
 * documents gathered so far. The counters span the whole read, so an instance serves one run.
 */
import type { BigIntStats } from 'node:fs'
import { lstat, opendir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import {
  LYRICS_CATALOG_BASE_BYTES,
  lyricsEntrySerializedBytes,
  lyricTextLength,
} from '#shared/lyrics/catalog'
import type { LyricsImportFailure, LyricsImportResult } from '#shared/lyrics/import'
import { parseLrc } from '#shared/lyrics/lrc'
import { type LyricsDocument, MAX_LRC_BYTES } from '#shared/lyrics/records'
import { t } from '../../text/localization'
import { decodeLrc } from './decode-lrc'
import type { ImportLimits } from './limits'
import { isLrcName, pathKey, readFailure } from './paths'
import { readSeenFile } from './read-file'

/** Ends the whole read; what was accepted before stays. */
class Stop extends Error {}

interface ReadingOptions {
  paths: readonly string[]
  limits: ImportLimits
  platform: NodeJS.Platform
}

/** One read of chosen files and folders, one file after the other. */
class Reading {
  readonly #options: ReadingOptions
  /**
   * Keys of paths already visited, so that a file chosen by itself and again through its folder is
   * read and counted once.
   */
  readonly #paths = new Set<string>()
  readonly #entries = new Map<string, LyricsDocument>()
  readonly #failures: LyricsImportFailure[] = []
  /**
   * Goes on counting when the list of named failures is full.
   */
  #failed = 0
  #looked = 0
  #files = 0
  #bytes = 0
  #text = 0
  #serialized = LYRICS_CATALOG_BASE_BYTES

  constructor(options: ReadingOptions) {
    this.#options = options
  }

  async run(): Promise<LyricsImportResult> {
    let stopped: LyricsImportFailure | undefined
    try {
      for (const path of this.#options.paths) await this.#visit(path, 0)
    } catch (error) {
      if (!(error instanceof Stop)) throw error
      // A Stop heads the list of failures but is not part of the failed count, which stands for
      // single entries.
      stopped = { name: t('本次导入'), message: error.message }
    }
    const failures = stopped ? [stopped, ...this.#failures] : [...this.#failures]
    // With 53 failed entries and room for 50 names, one last line speaks of the other 3.
    const unnamed = this.#failed - this.#failures.length
    if (unnamed > 0) failures.push({ message: `另有 ${unnamed} 项未导入，请检查歌词文件` })
    if (this.#entries.size === 0 && failures.length === 0) {
      failures.push({ message: '所选内容中没有 LRC 歌词文件' })
    }
    return { canceled: false, entries: [...this.#entries.values()], failures, failed: this.#failed }
  }

  /** Counts one more entry of a folder, or one that was chosen. */
  #look(): void {
    this.#looked += 1
    if (this.#looked > this.#options.limits.visited) {
      throw new Stop('文件夹内容过多，请选择更具体的歌词文件夹分批导入')
    }
  }

  async #visit(path: string, level: number): Promise<void> {
    const key = pathKey(path, this.#options.platform)
    if (this.#paths.has(key)) return
    this.#paths.add(key)
    this.#look()
    try {
      const seen = await lstat(path, { bigint: true })
      if (seen.isSymbolicLink()) throw new Error('已跳过符号链接')
      if (seen.isDirectory()) await this.#visitFolder(path, level)
      else await this.#take(path, seen)
    } catch (error) {
      // A Stop from deeper down must get past the catch of each folder above it, or it would be
      // noted as that folder's failure and the walk would go on.
      if (error instanceof Stop) throw error
      this.#failed += 1
      if (this.#failures.length < this.#options.limits.failures) {
        this.#failures.push({ name: basename(path) || path, message: readFailure(error) })
      }
    }
  }

  async #visitFolder(path: string, level: number): Promise<void> {
    // Thrown into the visit of this folder, so it alone fails and its siblings are still read.
    // With a depth of 16, level 17 is the first refused.
    if (level > this.#options.limits.depth) throw new Error('文件夹层级过深，请单独选择此文件夹')
    for await (const entry of await opendir(path)) {
      const isWanted = entry.isDirectory() || (entry.isFile() && isLrcName(entry.name))
      if (isWanted && !entry.name.startsWith('.')) await this.#visit(join(path, entry.name), level + 1)
      else this.#look()
    }
  }

  async #take(path: string, seen: BigIntStats): Promise<void> {
    const { limits } = this.#options
    const name = basename(path)
    if (!seen.isFile() || !isLrcName(name)) throw new Error('只支持 LRC 歌词文件')
    this.#files += 1
    if (this.#files > limits.files) throw new Stop('单次最多读取 5000 份歌词，请分批导入')
    if (seen.size > MAX_LRC_BYTES) throw new Error('文件超过 1 MB，已跳过')
    // Checked with the size from the stat, before anything is loaded; the read then refuses a file
    // whose size has changed.
    if (this.#bytes + Number(seen.size) > limits.bytes) throw new Stop('本次歌词文件总量过大，请分批导入')
    const bytes = await readSeenFile(path, seen)
    this.#bytes += bytes.length
    this.#accept(parseLrc(decodeLrc(bytes), name))
  }

  #accept(document: LyricsDocument): void {
    // The first document with an id stays, and a repeated one uses up none of the text or library
    // size.
    if (this.#entries.has(document.id)) return
    const { limits } = this.#options
    this.#text += lyricTextLength(document)
    if (this.#text > limits.text) throw new Stop('歌词文字总量超过上限，请分批导入')
    // Each entry after the first brings a comma in the saved array: three entries add two.
    this.#serialized += lyricsEntrySerializedBytes(document) + (this.#entries.size > 0 ? 1 : 0)
    if (this.#serialized > limits.serialized) {
      throw new Stop('本次歌词总容量已达上限，已读取的歌词可正常导入；其余请分批选择')
    }
    this.#entries.set(document.id, document)
  }
}

/** The documents of all lyrics files among these paths and in the folders among them. */
export const readLyrics = (options: ReadingOptions): Promise<LyricsImportResult> => new Reading(options).run()

/*
 * Keeps the phrases in one versioned JSON file. Saves run one after another, and each checks its
 * patch against what is stored at that moment, so partial changes add up. Reading treats two kinds
 * of trouble differently: damaged content gives way to the backup, but a file that can't be read
 * is an error.
 */
import { join } from 'node:path'
import {
  type CueQuickPhrasesDocument,
  type CueQuickPhrasesResult,
  type CueQuickPhrasesState,
  isCueQuickPhraseDocument,
  normalizeCueQuickPhraseDocument,
  validateCueQuickPhrasePatch,
} from '#shared/editing/quick-phrases'
import { SerialQueue } from '../storage/serial-queue'
import type { Log, StateStorage } from '../storage/state-storage'

interface PhraseFolder {
  readonly folder: string
  readonly storage: StateStorage
  readonly log: Log
}

/** The operator's phrases on disk. */
export function createCueQuickPhraseStore({ folder, storage, log }: PhraseFolder) {
  const file = join(folder, 'cue-quick-phrases-v1.json')
  const writes = new SerialQueue()

  async function read(): Promise<CueQuickPhrasesState> {
    // Looks at the newest copy alone, since a fallback here would hide that it could not be read.
    const newest = await storage.readJson(file, isCueQuickPhraseDocument, { backup: false })
    const unread = newest.state === 'unusable' && newest.copies.find(({ reason }) => reason === 'unreadable')
    // Its backup is older, and the next save would put that in its place for good.
    if (unread) throw new Error('本机词库读取失败，请重试。', { cause: unread.cause })
    // Only content that was refused counts as lost. With nothing stored the result is null, which
    // the normalising below turns into the defaults.
    const stored = await storage.loadJson(file, null, isCueQuickPhraseDocument, {
      isLost: ({ reason }) => reason === 'refused',
    })
    return normalizeCueQuickPhraseDocument(stored)
  }

  return {
    writes,
    /** Rejects when there is a library that can't be read. */
    async get(): Promise<CueQuickPhrasesState> {
      // Lets saves that were already requested finish, so their changes are in the answer.
      await writes.whenIdle()
      return read()
    },
    save: (patch: unknown): Promise<CueQuickPhrasesResult> =>
      writes.run(async () => {
        // A failed read ends up in the catch too, so nothing is written over a library that could
        // not be read.
        try {
          const result = validateCueQuickPhrasePatch(patch, await read())
          if (result.ok) {
            const document: CueQuickPhrasesDocument = { version: 1, ...result.state }
            await storage.atomicWriteJson(file, document)
          }
          // A refused patch also comes back this way, with the reason from the validation and the
          // file untouched.
          return result
        } catch (error) {
          log('保存失败，请检查本机存储空间或权限后重试。', error)
          return { ok: false, error: '保存失败，请检查本机存储空间或权限后重试。' }
        }
      }),
  }
}

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isMissing, nodeFiles } from './files'
import type { StateStorage } from './state-storage'

const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16
const MARK = 'sealed:'

export const isSealed = (text: string): boolean => text.startsWith(MARK)

/**
 * Seals secrets that lie in the project's folder, which goes to shared disks and sticks. Their key stays with the
 * user's own data: who copies the project can't open them.
 */
export class SecretSeal {
  readonly #file: string
  readonly #storage: StateStorage
  #key: Buffer | undefined

  constructor(userFolder: string, storage: StateStorage) {
    this.#file = join(userFolder, 'secrets.key')
    this.#storage = storage
  }

  async seal(text: string): Promise<string> {
    const nonce = randomBytes(NONCE_BYTES)
    const cipher = createCipheriv(CIPHER, (await this.#readKey()) ?? (await this.#makeKey()), nonce)
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return MARK + Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64url')
  }

  /** Rejects what was sealed with another key, or changed since. */
  async open(sealed: string): Promise<string> {
    const key = await this.#readKey()
    if (!key || !isSealed(sealed)) throw new Error('There is no key for this secret')
    const bytes = Buffer.from(sealed.slice(MARK.length), 'base64url')
    const text = NONCE_BYTES + TAG_BYTES
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    })
    decipher.setAuthTag(bytes.subarray(NONCE_BYTES, text))
    return Buffer.concat([decipher.update(bytes.subarray(text)), decipher.final()]).toString('utf8')
  }

  /** Nothing while there is none; one that can't be read is not taken for missing. */
  async #readKey(): Promise<Buffer | undefined> {
    if (this.#key) return this.#key
    try {
      const key = Buffer.from(await nodeFiles.readFile(this.#file, 'utf8'), 'base64url')
      if (key.length === KEY_BYTES) this.#key = key
    } catch (error) {
      if (!isMissing(error)) throw error
    }
    return this.#key
  }

  async #makeKey(): Promise<Buffer> {
    const key = randomBytes(KEY_BYTES)
    await this.#storage.writeAtomic(this.#file, key.toString('base64url'))
    this.#key = key
    return key
  }
}

import { randomUUID } from 'node:crypto'
import type { PageId } from '../../host/host'
import { t } from '../../text/localization'
import type { PreparedShowPackage } from '../format/read-package'

interface Preview {
  readonly owner: PageId
  readonly prepared: PreparedShowPackage
  readonly fileName: string
}

/** Unpacked packages that wait for the operator's choice. A page sees only its own, and has one at a time. */
export class ShowPreviewStore {
  readonly #previews = new Map<string, Preview>()

  /** Takes the place of the page's earlier preview; answers the new one's token. */
  put(owner: PageId, prepared: PreparedShowPackage, fileName: string): string {
    void this.cancelOwner(owner)
    const token = randomUUID()
    this.#previews.set(token, { owner, prepared, fileName })
    return token
  }

  get(token: unknown, owner: PageId): Preview {
    const preview = typeof token === 'string' ? this.#previews.get(token) : undefined
    if (preview?.owner !== owner) throw new Error(t('演出包预览已失效，请重新选择文件'))
    return preview
  }

  /** Hands the package over with its folder. */
  take(token: string, owner: PageId): Preview {
    const preview = this.get(token, owner)
    this.#previews.delete(token)
    return preview
  }

  async cancel(token: string, owner: PageId): Promise<void> {
    if (this.#previews.get(token)?.owner === owner) await this.take(token, owner).prepared.cleanup()
  }

  async cancelOwner(owner: PageId): Promise<void> {
    await Promise.all([...this.#previews.keys()].map((token) => this.cancel(token, owner)))
  }

  disposeSync(): void {
    for (const { prepared } of this.#previews.values()) prepared.cleanupSync()
    this.#previews.clear()
  }
}

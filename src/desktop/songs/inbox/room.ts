import { diskBudget, type FreeSpaceQuery } from '../../system/disk-budget'
import { problem } from '../problem'

const MIB = 1024 * 1024

/** What the inbox takes, in bytes where nothing else is said. */
export interface SongInboxPolicy {
  /** The largest upload, and the largest sound of a video. */
  readonly file: number
  readonly total: number
  /** Songs, those on their way included. */
  readonly count: number
  /** How many are on their way at once. */
  readonly uploads: number
  /** Stays free on the disk. */
  readonly reserve: number
}

export const limits: SongInboxPolicy = {
  file: 512 * MIB,
  total: 2048 * MIB,
  count: 64,
  uploads: 2,
  reserve: 128 * MIB,
}

/** The room that one upload holds until it has become a song, or failed. */
export interface SongInboxSlot {
  inboxBytes: number
  diskBytes: number
  extracting: boolean
}

export const DISK_SHORT = '演出电脑剩余空间不足'

const sum = (values: Iterable<number>) => [...values].reduce((total, value) => total + value, 0)

/** Reserves room before the first byte, so that uploads can't overrun it together. */
export class InboxRoom {
  readonly slots = new Set<SongInboxSlot>()

  constructor(
    private readonly policy: SongInboxPolicy,
    private readonly freeSpace?: FreeSpaceQuery,
  ) {}

  reserve(size: number, isVideo: boolean, stored: readonly { readonly size: number }[]): SongInboxSlot {
    const { file, total, count, uploads } = this.policy
    if (!Number.isSafeInteger(size) || size <= 0 || size > file) {
      throw problem(413, '文件为空或超出单首大小限制')
    }
    const reserved = sum(Array.from(this.slots, ({ inboxBytes }) => inboxBytes))
    const left = total - sum(stored.map((song) => song.size)) - reserved
    if (this.slots.size >= uploads) throw problem(429, '其他文件正在传送，请稍后重试')
    if (stored.length + this.slots.size >= count || size > left) {
      throw problem(507, '电脑收件箱已满，请联系音控师整理')
    }
    const inboxBytes = isVideo ? Math.min(file, left) : size
    const slot = { inboxBytes, diskBytes: isVideo ? size + inboxBytes : size, extracting: false }
    this.slots.add(slot)
    return slot
  }

  /** The sound of a video gets what the disk has left beside the video itself. */
  async requireDisk(folder: string, slot: SongInboxSlot, size: number, isVideo: boolean): Promise<void> {
    const budget = await diskBudget(folder, this.freeSpace, this.policy.reserve)
    const others = Array.from(this.slots, (other) => (other === slot ? 0 : other.diskBytes))
    const free = budget - sum(others) - size
    if (free < (isVideo ? 1 : 0)) throw problem(507, DISK_SHORT)
    if (!isVideo) return
    slot.inboxBytes = Math.min(slot.inboxBytes, free)
    slot.diskBytes = size + slot.inboxBytes
  }
}

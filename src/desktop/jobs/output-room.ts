import { diskBudget, noDiskSpace, requireDiskSpace } from '../system/disk-budget'

/** A tool may run a little over its limit before it stops, which shows that the file is too large. */
const MARGIN = 65_536

/** What a tool may write: a disk that is full to its last byte would take no save any more. */
export interface OutputRoom {
  /** Stops the tool at the limit, as if its work were done. */
  readonly args: readonly string[]
  /** Refuses a file that the end of the room has cut. */
  require(size: number): void
}

/** The tool reports success when only the end of a file found no room. What it says of the input is indented. */
const NO_ROOM = /^\S.*: No space left on device\s*$/m

export const toldNoRoom = (report: string): boolean => NO_ROOM.test(report)

/** `most` is the largest file that the caller can take. */
export async function outputRoom(folder: string, most = Number.POSITIVE_INFINITY): Promise<OutputRoom> {
  await requireDiskSpace(folder, 2 * MARGIN)
  const free = (await diskBudget(folder)) - MARGIN
  const limit = Math.min(free, most + MARGIN)
  return {
    args: Number.isFinite(limit) ? ['-fs', String(limit)] : [],
    require(size) {
      if (size >= free) throw noDiskSpace()
    },
  }
}

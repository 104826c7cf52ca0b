import { stat } from 'node:fs/promises'
import { settledWithin } from '../jobs/settled-within'

const LIMIT_MS = 500

/** The drives of Windows that answer within half a second, such as "D:\\". */
export async function findDrives(): Promise<string[]> {
  const found: string[] = []
  const looks = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map(async (letter) => {
    const drive = `${letter}:\\`
    await stat(drive)
    found.push(drive)
  })
  await settledWithin(Promise.allSettled(looks), LIMIT_MS)
  return found.sort()
}

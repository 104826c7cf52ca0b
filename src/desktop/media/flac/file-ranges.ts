import { readSync } from 'node:fs'
import { requireValid } from './broken-flac'

/** An open file, read without leaving the thread. */
export interface OpenFile {
  descriptor: number
  size: number
}

/** Fills `into` from a place in the file; a file that ends before is broken. */
export function readAt({ descriptor, size }: OpenFile, at: number, into: Uint8Array): void {
  requireValid(at + into.length <= size)
  for (let done = 0; done < into.length; ) {
    const read = readSync(descriptor, into, done, into.length - done, at + done)
    requireValid(read > 0)
    done += read
  }
}

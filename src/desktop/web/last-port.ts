import { join } from 'node:path'
import { isRecord } from '#shared/values'
import type { StateStorage } from '../storage/state-storage'

/** Browsers refuse pages from some of the ports up to here. */
const LAST_REFUSED = 10_080

const isPortRecord = (value: unknown): value is { port: number } =>
  isRecord(value) &&
  Number.isInteger(value.port) &&
  Number(value.port) > LAST_REFUSED &&
  Number(value.port) < 65536

const fileIn = (folder: string) => join(folder, 'local-server.json')

/** The port of the last run, if any. */
export async function readLastPort(storage: StateStorage, folder: string): Promise<number | undefined> {
  return (await storage.loadJson(fileIn(folder), null, isPortRecord))?.port
}

/** In both copies of the record. */
export async function rememberPort(storage: StateStorage, folder: string, port: number): Promise<void> {
  const text = JSON.stringify({ port })
  await storage.atomicWriteSerializedJson(fileIn(folder), text)
  await storage.refreshJsonBackup(fileIn(folder), text)
}

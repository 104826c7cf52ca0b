import { mkdir, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isRecord } from '#shared/values'
import { isMissing } from '../storage/files'
import { isSealed, type SecretSeal } from '../storage/sealed'
import { backupOf, type StateStorage } from '../storage/state-storage'
import { isSecret } from './keys'

/** What keeps the links of phones valid from one start to the next. */
export interface RemoteCredentials {
  /** In every link to the remote. */
  readonly token: string
  readonly port: number
  /** Proves to the relay whose room it is; there once the internet was asked for. */
  readonly relaySecret?: string
}

interface Surroundings {
  readonly file: string
  readonly storage: StateStorage
  readonly seal: SecretSeal
}

/** Both secrets sealed; older versions kept them as they are. */
interface Stored {
  token: string
  port: number
  relaySecret?: string
}

const refusal = () => new Error('遥控连接记录无效，请新建链接后重试。')

const isText = (value: unknown): value is string => typeof value === 'string'
const isPort = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 1024 && Number(value) <= 65_535

const isStored = (value: unknown): value is Stored =>
  isRecord(value) &&
  isText(value.token) &&
  isPort(value.port) &&
  (value.relaySecret === undefined || isText(value.relaySecret))

/**
 * Null when there never were any. An older version never takes the place of the record: it may hold a link that was
 * revoked.
 */
export async function loadRemoteCredentials({
  file,
  storage,
  seal,
}: Surroundings): Promise<RemoteCredentials | null> {
  const stored = await storage.readJson(file, isStored, { backup: false })
  if (stored.state === 'missing') {
    if (await exists(backupOf(file))) throw new Error('遥控连接记录缺失，旧备份已停用，请新建链接后重试。')
    return null
  }
  // What was read may stand in the reason: it isn't passed on.
  if (stored.state === 'unusable') throw refusal()
  const { token, port, relaySecret } = stored.value
  const open = async (secret: string) => {
    const text = isSealed(secret) ? await seal.open(secret).catch(() => null) : secret
    if (!isSecret(text)) throw refusal()
    return text
  }
  return {
    token: await open(token),
    port,
    ...(relaySecret !== undefined && { relaySecret: await open(relaySecret) }),
  }
}

export async function saveRemoteCredentials(
  { file, storage, seal }: Surroundings,
  { token, port, relaySecret }: RemoteCredentials,
): Promise<void> {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  const stored: Stored = {
    token: await seal.seal(token),
    port,
    ...(relaySecret !== undefined && { relaySecret: await seal.seal(relaySecret) }),
  }
  await storage.writeAtomic(file, `${JSON.stringify(stored)}\n`)
}

const exists = (path: string) =>
  stat(path).then(
    () => true,
    (error) => {
      if (isMissing(error)) return false
      throw refusal()
    },
  )

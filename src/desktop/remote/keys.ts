import { createHash, createHmac, randomBytes } from 'node:crypto'

/** Every stage-display link hangs on it: it never changes. */
const STAGE_DISPLAY = 'stage-display'

export const createSecret = (): string => randomBytes(32).toString('base64url')

export const isSecret = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{43}$/.test(value)

export const digest = (text: string): string => createHash('sha256').update(text).digest('base64url')

/** Opens the stage display only, and tells nothing of the token that it is made from. */
export const monitorToken = (token: string): string =>
  createHmac('sha256', token).update(STAGE_DISPLAY).digest('base64url')

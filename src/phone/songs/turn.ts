import { ASK_AGAIN_MS, type SongTurn } from '#shared/songs/records'
import { ask, LostConnection } from './computer'

const ANSWER_MS = 5000
/** A break of the network that is shorter is nobody's concern. */
const PATIENCE_MS = 10_000

/** A song's place among those of all phones, on its way to the computer or from it. */
export interface Turn {
  readonly id: string
  /** So many others go first. */
  waits(before: number): void
}

/** Over plain HTTP browsers make no ready identifiers. */
export const randomId = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => `0${byte.toString(16)}`.slice(-2)).join('')

/** Resolves when the song may go; with false when it needn't, since it is there already, or called off. */
export async function comesNext({ id, waits }: Turn, signal: AbortSignal): Promise<boolean> {
  let heard = Date.now()
  while (!signal.aborted) {
    try {
      const { before, arrived } = await Promise.race([ask<SongTurn>(`/turn/${id}`), silence(signal)])
      if (before === 0) return !arrived && !signal.aborted
      heard = Date.now()
      waits(before)
    } catch (error) {
      if (!(error instanceof LostConnection) || Date.now() - heard > PATIENCE_MS) throw error
    }
    await pause(ASK_AGAIN_MS, signal)
  }
  return false
}

async function silence(signal: AbortSignal): Promise<never> {
  await pause(ANSWER_MS, signal)
  throw new LostConnection()
}

/** Ends early when the song is called off. */
const pause = (ms: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    setTimeout(resolve, signal.aborted ? 0 : ms)
    signal.addEventListener('abort', () => resolve())
  })

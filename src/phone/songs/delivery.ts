import { ASK_AGAIN_MS, type SongTurn } from '#shared/songs/records'
import { ask, authorization, failureOf, LostConnection } from './computer'

const ANSWER_MS = 5000
/** A break of the network that is shorter is nobody's concern. */
const PATIENCE_MS = 10_000
/** Somebody has been quicker, or an attempt that broke off isn't given up yet. */
const TO_WAIT = [409, 429]

export interface Delivery {
  /** The same at every attempt: a song that has arrived already isn't kept twice. */
  readonly id: string
  readonly name: string
  readonly file: File
  /** So many others are sent first. */
  waits(before: number): void
  /** So much has gone out, up to 1. */
  goes(part: number): void
}

/** Sends a song when its turn has come. Resolves when it has arrived, or is called off; fails with words for the reader. */
export async function deliver(delivery: Delivery, signal: AbortSignal): Promise<void> {
  while (await comesNext(delivery, signal)) {
    const { status, responseText } = await send(delivery, signal)
    if (status === 201 || signal.aborted) return
    if (!TO_WAIT.includes(status)) throw new Error(failureOf(responseText))
  }
}

/** Resolves when the song may be sent; with false when it needn't be, since it is there already, or called off. */
async function comesNext({ id, waits }: Delivery, signal: AbortSignal): Promise<boolean> {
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

/** Resolves when the request is over, however it ended. */
function send({ id, name, file, goes }: Delivery, signal: AbortSignal): Promise<XMLHttpRequest> {
  // Only this kind of request tells how much has gone out.
  const request = new XMLHttpRequest()
  return new Promise((resolve) => {
    request.upload.onprogress = ({ loaded, total }) => goes(loaded / total)
    request.upload.onload = () => goes(1)
    request.onloadend = () => resolve(request)
    signal.addEventListener('abort', () => request.abort())
    request.open('POST', '/upload')
    request.setRequestHeader('Authorization', authorization)
    request.setRequestHeader('X-Send-Id', id)
    request.setRequestHeader('X-Song-Name', encodeURIComponent(name))
    request.setRequestHeader('Content-Type', 'application/octet-stream')
    request.send(file)
  })
}

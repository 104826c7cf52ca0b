import { authorization, failureOf } from './computer'
import { comesNext, type Turn } from './turn'

/** Somebody has been quicker, or an attempt that broke off isn't given up yet. */
const TO_WAIT = [409, 429]

/** It has the same identifier at every attempt: a song that has arrived already isn't kept twice. */
export interface Delivery extends Turn {
  readonly name: string
  readonly file: File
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

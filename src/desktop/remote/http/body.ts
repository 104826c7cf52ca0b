import type { IncomingMessage } from 'node:http'

/** How long a phone may go on sending what was refused, so that it still reads the answer. */
const LEAVE_MS = 1000

/** The whole body as bytes, since characters fall apart where it was cut; null when it is longer than allowed. */
export function readBody(request: IncomingMessage, limit: number): Promise<Buffer | null> {
  return new Promise((resolve, reject) => {
    const pieces: Buffer[] = []
    let length = 0
    const take = (piece: Buffer) => {
      length += piece.length
      pieces.push(piece)
      if (length <= limit) return
      request.off('data', take)
      swallowRest(request)
      resolve(null)
    }
    request.on('data', take)
    request.on('end', () => resolve(Buffer.concat(pieces)))
    request.on('close', () => reject(new Error('The phone has gone')))
  })
}

function swallowRest(request: IncomingMessage): void {
  const leave = () => request.socket.destroy()
  request.resume()
  request.once('end', leave)
  setTimeout(leave, LEAVE_MS).unref()
}

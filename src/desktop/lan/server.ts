import { once } from 'node:events'
import type { Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { errorCode } from '../storage/files'

export interface Listening {
  /** This computer alone, or every network that it is part of. */
  address: '127.0.0.1' | '0.0.0.0'
  /** 0 lets the system choose. */
  port: number
  /** Whether a request that can't be read gets a bare 400 before its connection ends. */
  answersNonsense: boolean
}

export interface OpenServer {
  readonly port: number
  /** Ends every connection at once, whatever it is waiting for. */
  close(): Promise<void>
}

/**
 * Opens a server whose handler, limits and further events are the caller's. Rejects when the port can't be had; the
 * same server may try another one then.
 */
export async function openServer(
  server: Server,
  { address, port, answersNonsense }: Listening,
): Promise<OpenServer> {
  server.listen(port, address)
  await once(server, 'listening')
  // Node lets go of a connection that was upgraded, and would wait for its end.
  const sockets = new Set<Socket>()
  server.on('connection', (socket) => {
    sockets.add(socket)
    socket.once('close', () => sockets.delete(socket))
  })
  server.on('clientError', (error, socket) => {
    // Browsers open connections in advance. One that nobody has used yet would have this for the answer to its request.
    const isLate = errorCode(error) === 'ERR_HTTP_REQUEST_TIMEOUT'
    if (answersNonsense && !isLate && socket.writable) {
      socket.end('HTTP/1.1 400 Bad Request\r\n\r\n', () => socket.destroy())
    } else socket.destroy()
  })
  // A connection that couldn't be taken, for want of open files, is lost by itself.
  server.on('error', () => {})
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        for (const socket of sockets) socket.destroy()
      }),
  }
}

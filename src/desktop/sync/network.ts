import { WebSocket } from 'ws'
import { type HostServer, type HostServerOptions, openHostServer } from './host/server'
import { MAX_MESSAGE_BYTES } from './wire/channel'

/** The ways between computers, so that a test can join several of them in one process. */
export interface SyncNetwork {
  /** To a host's address with its path, which has so long to answer. */
  connect(address: string, openingMs: number): WebSocket
  listen(options: HostServerOptions): Promise<HostServer>
}

export const systemNetwork: SyncNetwork = {
  connect: (address, handshakeTimeout) =>
    new WebSocket(`ws://${address}`, {
      maxPayload: MAX_MESSAGE_BYTES,
      perMessageDeflate: false,
      handshakeTimeout,
    }),
  listen: openHostServer,
}

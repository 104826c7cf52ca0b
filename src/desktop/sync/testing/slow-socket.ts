import type { Socket } from 'node:dgram'
import { EventEmitter } from 'node:events'
import { encodePacket, type Packet } from '../discovery/packets'

/** A socket whose packets take a moment to leave, by the network that is chosen then. */
export class SlowSocket extends EventEmitter {
  readonly left: string[] = []
  #chosen = ''
  /** Takes the place of the system's own. */
  create = () => this as unknown as Socket

  /** Somebody in the network says this. */
  hear(packet: Packet, address: string): void {
    this.emit('message', encodePacket(packet), { address })
  }

  bind = (_port: number, _address: string, done: () => void) => void setImmediate(done)
  setBroadcast() {}
  setMulticastTTL() {}
  setMulticastLoopback() {}
  addMembership() {}
  dropMembership() {}
  setMulticastInterface(address: string) {
    this.#chosen = address
  }
  send(bytes: Buffer, _port: number, address: string, done: () => void) {
    setImmediate(() => {
      const { type } = JSON.parse(String(bytes))
      this.left.push(`${type} ${address.startsWith('239.') ? `by ${this.#chosen}` : `to ${address}`}`)
      done()
    })
  }
  close(done: () => void) {
    this.left.push('closed')
    done()
  }
}

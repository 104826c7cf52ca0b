import { digest } from '../keys'

/** Where this computer's room is found, by the address of the maker's service. */
export function relayAddresses(service: string, roomSecret: string) {
  const endpoint = `${service}/remote/v2/`
  return {
    /** For this computer. */
    socket: `${endpoint.replace(/^http/, 'ws')}desktop`,
    /** For phones; it stays the same with a new link. */
    room: `${endpoint}r/${digest(roomSecret)}/`,
  }
}

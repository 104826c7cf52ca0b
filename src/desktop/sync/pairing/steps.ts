import { randomBytes } from 'node:crypto'
import { SRP, SrpClient, SrpServer } from 'fast-srp-hap'
import { PAIRING_USER } from '../wire/labels'

// The 3072-bit group of RFC 5054 with SHA-256. Never taken from the network.
const PARAMETERS = SRP.params[3072]
const PUBLIC_BYTES = 384
const PROOF_BYTES = 32
const SALT_BYTES = 32

/** What each step of a pairing is given and answers. All values but the code are hexadecimal. */
export interface PairingSteps {
  server(value: { code: unknown }): { salt: string; B: string }
  serverProof(value: { A: unknown; M1: unknown }): { M2: string; key: string }
  client(value: { code: unknown; salt: unknown; B: unknown }): { A: string; M1: string }
  clientProof(value: { M2: unknown }): { key: string }
}

/**
 * One pairing, seen from the host or from the follower: both prove that they know the code, and end with
 * the same key, without telling anybody anything by which the code could be guessed.
 */
export function createPairingSteps(): PairingSteps {
  let server: SrpServer | null = null
  let client: SrpClient | null = null
  const begin = (code: unknown): Buffer => {
    if (server || client || typeof code !== 'string' || !/^\d{6}$/.test(code)) throw refused()
    return Buffer.from(code)
  }
  return {
    server({ code }) {
      const password = begin(code)
      const salt = randomBytes(SALT_BYTES)
      server = new SrpServer(PARAMETERS, salt, Buffer.from(PAIRING_USER), password, randomBytes(32))
      return { salt: salt.toString('hex'), B: server.computeB().toString('hex') }
    },
    serverProof({ A, M1 }) {
      if (!server) throw refused()
      server.setA(bytesOf(A, PUBLIC_BYTES))
      server.checkM1(bytesOf(M1, PROOF_BYTES))
      return { M2: server.computeM2().toString('hex'), key: server.computeK().toString('hex') }
    },
    client({ code, salt, B }) {
      const password = begin(code)
      const user = Buffer.from(PAIRING_USER)
      client = new SrpClient(PARAMETERS, bytesOf(salt, SALT_BYTES), user, password, randomBytes(32))
      client.setB(bytesOf(B, PUBLIC_BYTES))
      return { A: client.computeA().toString('hex'), M1: client.computeM1().toString('hex') }
    },
    clientProof({ M2 }) {
      if (!client) throw refused()
      client.checkM2(bytesOf(M2, PROOF_BYTES))
      return { key: client.computeK().toString('hex') }
    },
  }
}

const refused = () => new Error('Pairing state')

function bytesOf(value: unknown, length: number): Buffer {
  const isHex = typeof value === 'string' && value.length === length * 2 && /^[a-f0-9]+$/.test(value)
  if (!isHex) throw new Error('Pairing value')
  return Buffer.from(value, 'hex')
}

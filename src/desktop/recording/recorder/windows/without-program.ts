const PROCESS_LOOPBACK = 1
const WITHOUT_IT = 1
const BYTES = 65

/** Asks for all sound but that of a program and of whatever it has started. */
export function withoutProgram(id: number): Buffer {
  return Buffer.from(new Uint32Array([PROCESS_LOOPBACK, id, WITHOUT_IT]).buffer)
}

/** How Windows passes on any value of some bytes, by their address. */
export function bytesAt(address: bigint, length: number): Buffer {
  const value = Buffer.alloc(24)
  value.writeUInt16LE(BYTES, 0)
  value.writeUInt32LE(length, 8)
  value.writeBigUInt64LE(address, 16)
  return value
}

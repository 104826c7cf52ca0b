/** A chunk of a WAV file; `declared` replaces the size that it says of itself. */
export interface Chunk {
  id: string
  body: Buffer
  declared?: number
}

export function formatChunk({ tag = 1, channels = 2, rate = 8000, bits = 16 } = {}): Chunk {
  const body = Buffer.alloc(16)
  body.writeUInt16LE(tag, 0)
  body.writeUInt16LE(channels, 2)
  body.writeUInt32LE(rate, 4)
  body.writeUInt32LE((rate * channels * bits) / 8, 8)
  body.writeUInt16LE((channels * bits) / 8, 12)
  body.writeUInt16LE(bits, 14)
  return { id: 'fmt ', body }
}

export const chunk = (id: string, body: Buffer | number, declared?: number): Chunk => ({
  id,
  body: typeof body === 'number' ? Buffer.alloc(body) : body,
  ...(declared === undefined ? {} : { declared }),
})

/** `size` replaces the container's size, which is right otherwise. */
export function wavFile(
  chunks: readonly Chunk[],
  { container = 'RIFF', size }: { container?: string; size?: number } = {},
) {
  const parts = chunks.flatMap(({ id, body, declared = body.length }) => {
    const head = Buffer.alloc(8)
    head.write(id, 'latin1')
    head.writeUInt32LE(declared, 4)
    return [head, body, Buffer.alloc(body.length % 2)]
  })
  const content = Buffer.concat([Buffer.from('WAVE'), ...parts])
  const head = Buffer.alloc(8)
  head.write(container, 'latin1')
  head.writeUInt32LE(size ?? content.length, 4)
  return Buffer.concat([head, content])
}

/** Takes long texts to the host while the page goes on. */
export interface Carrier {
  send(text: string): void
}

export function createCarrier(address: string): Carrier {
  const worker = new Worker(address, { name: 'carrier' })
  return { send: (text) => worker.postMessage(text) }
}

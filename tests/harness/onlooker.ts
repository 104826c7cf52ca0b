import { type Browser, type ConnectOverCDPTransport, chromium } from 'playwright-core'
import { WebSocket } from 'ws'

interface Message {
  id: number
  /** Of a page; the browser itself has none. */
  sessionId?: string
  method: string
  params?: object
}

/**
 * With these Playwright would let go the workers and the audio thread's processors that the player holds, so that a
 * player that forgets them is heard in tests alone; and it would have every page believe that it has the focus.
 */
const MEDDLING = [
  'Target.setAutoAttach',
  'Runtime.runIfWaitingForDebugger',
  'Emulation.setFocusEmulationEnabled',
]

/** Attaches Playwright to a running browser, whose pages go on as they do when nobody looks. */
export async function lookOn(address: string): Promise<Browser> {
  const answer = await fetch(`${address}/json/version`)
  const { webSocketDebuggerUrl } = (await answer.json()) as { webSocketDebuggerUrl: string }
  const socket = new WebSocket(webSocketDebuggerUrl, { perMessageDeflate: false })
  const transport: ConnectOverCDPTransport = {
    send(message) {
      const { id, sessionId, method, params } = message as Message
      if (!sessionId && method === 'Target.setAutoAttach') {
        // It learns of new pages, but none waits for it.
        socket.send(JSON.stringify({ id, method, params: { ...params, waitForDebuggerOnStart: false } }))
      } else if (MEDDLING.includes(method)) {
        setImmediate(() => transport.onmessage?.({ id, sessionId, result: {} }))
      } else {
        socket.send(JSON.stringify(message))
      }
    },
    close: () => socket.close(),
  }
  // Playwright expects each message in a turn of its own.
  socket.on('message', (text) => setImmediate(() => transport.onmessage?.(JSON.parse(String(text)))))
  socket.on('close', () => transport.onclose?.())
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject))
  return chromium.connectOverCDP(transport, { noDefaults: true })
}

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, type ConnectOverCDPTransport, chromium } from 'playwright-core'
import { WebSocket } from 'ws'
import { until } from './processes'

interface Message {
  id: number
  /** Of a page; the browser itself has none. */
  sessionId?: string
  method: string
  params?: object
}

/** What Playwright does of its own accord, and an onlooker leaves. */
const LEFT_ALONE = [
  // Workers and processors of the audio thread that the player holds would run, though it forgets them.
  'Target.setAutoAttach',
  'Runtime.runIfWaitingForDebugger',
  // Every page would believe that it has the focus, and a minimised one that it is seen.
  'Emulation.setFocusEmulationEnabled',
  // The question before a window closes is the player's to answer.
  'Page.handleJavaScriptDialog',
]

/** What eyes and hands need. Others would pretend a screen to the player that it doesn't have, or answer its requests. */
const DOMAINS = [
  ...['Browser', 'Target', 'Page', 'DOM', 'Runtime', 'Log', 'Inspector', 'Network', 'Input'],
  ...['Debugger', 'HeapProfiler', 'Performance'],
]

/**
 * Attaches Playwright to the browser with this profile, once it runs; its pages go on as they do when nobody looks.
 * There is no other way to look at the player: a test that changes what it does proves nothing about a hall.
 */
export async function lookOn(profile: string): Promise<Browser> {
  let browser: Browser | null = null
  // An earlier browser may have left its address there, or may just be ending.
  await until('the browser', async () => {
    browser = await attach(join(profile, 'DevToolsActivePort')).catch(() => null)
    return browser
  })
  return browser!
}

async function attach(addressFile: string): Promise<Browser> {
  const [port, path] = (await readFile(addressFile, 'utf8')).split('\n')
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { perMessageDeflate: false })
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject))
  const transport: ConnectOverCDPTransport = {
    send(message) {
      const { id, sessionId, method, params } = message as Message
      const answer = (words: object) => setImmediate(() => transport.onmessage?.({ id, sessionId, ...words }))
      if (!sessionId && method === 'Target.setAutoAttach') {
        // It learns of new pages, but none waits for it.
        socket.send(JSON.stringify({ id, method, params: { ...params, waitForDebuggerOnStart: false } }))
      } else if (LEFT_ALONE.includes(method)) {
        answer({ result: {} })
      } else if (!DOMAINS.includes(method.split('.')[0]!)) {
        answer({ error: { message: `${method} would change what the player does in a hall` } })
      } else {
        // To read something is no touch of the operator's, which opens what pages may not open by themselves.
        const untouched = params && 'userGesture' in params ? { ...params, userGesture: false } : params
        socket.send(JSON.stringify({ id, sessionId, method, params: untouched }))
      }
    },
    close: () => socket.close(),
  }
  // Playwright expects each message in a turn of its own.
  socket.on('message', (text) => setImmediate(() => transport.onmessage?.(JSON.parse(String(text)))))
  const closed = new Promise<never>((_, reject) => {
    socket.on('close', () => {
      transport.onclose?.()
      // Playwright would wait on for the answers of a browser that ends meanwhile.
      reject(new Error('The browser has ended'))
    })
  })
  return Promise.race([chromium.connectOverCDP(transport, { noDefaults: true }), closed])
}

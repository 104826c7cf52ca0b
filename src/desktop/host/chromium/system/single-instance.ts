import { createHash, randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { t } from '../../../text/localization'

const FILE = 'instance.sock'
const ENDING = 'ending'
/** When two starts take over the same left-over socket, both listen by then and one has lost its file. */
const SETTLED_MS = 100

/**
 * The first start in a data folder listens on a local socket there; each further one tells it to show itself.
 */
export class SingleInstance {
  readonly #id = randomUUID()
  #folder: string
  #onSecondStart: () => void
  #answerLimitMs: number
  #server: Server | null = null
  #ending = false

  constructor(folder: string, onSecondStart: () => void, answerLimitMs = 5_000) {
    this.#folder = folder
    this.#answerLimitMs = answerLimitMs
    this.#onSecondStart = onSecondStart
  }

  /** False when another instance runs, which has been told to show itself. */
  async lock(): Promise<boolean> {
    for (;;) {
      if (await this.#listen()) return true
      const answer = await this.#ask('show')
      if (answer === 'shown') return false
      // It has left its place by now.
      if (answer === ENDING || answer === '') continue
      if (answer === 'silent')
        throw new Error(t('已有一个播放器在运行，但没有响应。请先结束它，再重新启动。'))
      this.#removeFile()
      if (!(await this.#listen())) continue
      await sleep(SETTLED_MS)
      if ((await this.#ask('who')) === this.#id) return true
      this.#server?.close()
      this.#server = null
    }
  }

  /** From now on, a further start waits until this process has gone, and then starts. */
  end(): void {
    this.#ending = true
  }

  /** Called as the process ends. */
  release(): void {
    if (this.#server) this.#removeFile()
  }

  #listen(): Promise<boolean> {
    const server = createServer((socket) => this.#serve(socket))
    return new Promise((resolve, reject) => {
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      )
      server.once('listening', () => {
        this.#server = server.unref()
        resolve(true)
      })
      this.#atSocket((address) => server.listen(address))
    })
  }

  #serve(socket: Socket): void {
    socket.on('error', () => {})
    // Whoever connects and says nothing must not hold the end of the program.
    socket.unref()
    socket.once('data', (question) => {
      if (String(question) === 'who') socket.end(this.#id)
      // The connection stays until this process has gone.
      else if (this.#ending) socket.write(ENDING)
      else {
        socket.end('shown')
        this.#onSecondStart()
      }
    })
  }

  /** The other instance's answer; `nobody` when no process listens. */
  #ask(question: 'show' | 'who'): Promise<string> {
    return new Promise((resolve) => {
      let answer = ''
      this.#atSocket((address) => {
        const socket = connect(address, () => socket.write(question))
        socket.setEncoding('utf8')
        socket.setTimeout(this.#answerLimitMs, () => {
          resolve('silent')
          socket.destroy()
        })
        socket.on('data', (text) => {
          answer += text
          if (answer === ENDING) socket.setTimeout(0)
        })
        socket.once('error', () => resolve(answer || 'nobody'))
        socket.once('close', () => resolve(answer))
      })
    })
  }

  /** Sockets have short paths only, so a long folder is entered for the moment of the call. */
  #atSocket(use: (address: string) => void): void {
    if (process.platform === 'win32') {
      const name = createHash('sha256').update(this.#folder.toLowerCase()).digest('hex')
      use(`\\\\.\\pipe\\${name}`)
      return
    }
    const before = process.cwd()
    process.chdir(this.#folder)
    try {
      use(FILE)
    } finally {
      process.chdir(before)
    }
  }

  #removeFile(): void {
    if (process.platform !== 'win32') rmSync(join(this.#folder, FILE), { force: true })
  }
}

import { Scope } from '#shared/scope'
import type { AudioHost, PageEnv } from '../env'
import { checkImportSignal, importCanceled, inspectionError } from './audio-errors'

const PROBES_AT_A_TIME = 2

export interface ProbeOptions {
  timeoutMs?: number
  signal?: AbortSignal | undefined
  /** The probe waits for its turn, and begins. */
  onPhase?(phase: 'browser_queue' | 'browser_probe'): void
}

/** Asks the page's own engine whether it plays a source, and for how many seconds. */
export type BrowserProbe = (src: string, options?: ProbeOptions) => Promise<number>

export function createBrowserProbe(host: {
  audio: Pick<AudioHost, 'newMedia'>
  env: Pick<PageEnv, 'timer'>
}): BrowserProbe {
  const waiting: (() => void)[] = []
  let running = 0

  function turn(signal: AbortSignal | undefined): Promise<void> {
    if (running < PROBES_AT_A_TIME) {
      running += 1
      return Promise.resolve()
    }
    return new Promise((resolve, reject) => {
      const leave = () => {
        waiting.splice(waiting.indexOf(begin), 1)
        reject(importCanceled())
      }
      const begin = () => {
        signal?.removeEventListener('abort', leave)
        resolve()
      }
      waiting.push(begin)
      signal?.addEventListener('abort', leave, { once: true })
    })
  }

  function endTurn(): void {
    const next = waiting.shift()
    if (next) next()
    else running -= 1
  }

  return async (src, { timeoutMs = 15_000, signal, onPhase } = {}) => {
    onPhase?.('browser_queue')
    checkImportSignal(signal)
    await turn(signal)
    try {
      onPhase?.('browser_probe')
      return await probe(host, src, timeoutMs, signal)
    } finally {
      endTurn()
    }
  }
}

function probe(
  { audio, env }: Parameters<typeof createBrowserProbe>[0],
  src: string,
  timeoutMs: number,
  signal: AbortSignal | undefined,
): Promise<number> {
  checkImportSignal(signal)
  const scope = new Scope()
  const media = audio.newMedia()
  media.autoplay = false
  media.muted = true
  media.volume = 0
  media.preload = 'auto'
  return new Promise<number>((resolve, reject) => {
    const fail = (message: string, code: string) => reject(inspectionError(message, code))
    scope.add(env.timer(timeoutMs, () => fail('素材检查未完成，请重新点击播放以检查', 'preparation_timeout')))
    const abort = () => reject(importCanceled())
    signal?.addEventListener('abort', abort)
    scope.add(() => signal?.removeEventListener('abort', abort))
    media.oncanplay = () => {
      if (Number.isFinite(media.duration) && media.duration > 0) resolve(media.duration)
      else fail('无法确认音频时长', 'browser_decode')
    }
    media.onerror = () => {
      const code = media.error?.code
      const decode = !code || code === 3 || code === 4
      fail('文件无法解码或格式不受支持', decode ? 'browser_decode' : 'preparation_unavailable')
    }
    media.src = src
  }).finally(() => {
    scope.dispose()
    media.oncanplay = null
    media.onerror = null
    media.pause()
    // Without a source, loading again makes the element let go of the file.
    media.removeAttribute('src')
    media.load()
  })
}

import { get } from 'node:http'
import { WebSocket } from 'ws'
import type { Stop } from '#shared/scope'
import type { SyncCheck } from '#shared/sync/records'
import type { SyncClock } from '../clock'
import { type Endpoint, endpointText, isPort, lanHost } from '../wire/addresses'
import { failure } from './failure'
import { HEALTH_PATH, healthyDevice } from './health'

const MAX_BODY_BYTES = 2048
const MAX_ENDPOINTS = 8
const AT_ONCE = 3

export interface ProbeOptions {
  readonly clock: SyncClock
  readonly signal: AbortSignal
  readonly timeoutMs: number
  /** The device that should answer there. */
  readonly expectedId?: string | undefined
  /** Also tries the way that a session takes. */
  readonly websocket?: boolean
}

export interface ProbeResult {
  readonly endpoint: string
  readonly checks: readonly SyncCheck[]
  readonly reachable: boolean
  /** The expected host answers there. */
  readonly healthy: boolean
  /** Another host answers there. */
  readonly mismatch: boolean
  /** A host of the older generation, or something else that speaks HTTP. */
  readonly legacy: boolean
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Runs one attempt that ends exactly once: by itself, when its time is over, or when nobody wants it any more. */
function attempt<Result>(
  { clock, signal, timeoutMs }: ProbeOptions,
  begin: (end: (result: Result) => void) => { late(): Result; cancelled(): Result; stop: Stop },
): Promise<Result> {
  return new Promise((resolve) => {
    let ended = false
    const end = (result: Result) => {
      if (ended) return
      ended = true
      stopLimit()
      signal.removeEventListener('abort', cancel)
      running.stop()
      resolve(result)
    }
    const running = begin(end)
    const cancel = () => end(running.cancelled())
    const stopLimit = clock.after(Math.max(1, timeoutMs), () => end(running.late()))
    signal.addEventListener('abort', cancel, { once: true })
    if (signal.aborted) cancel()
  })
}

/** Asks a host who it is. Spends none of its attempts to pair, and gives no code away. */
function probeHttp(at: Endpoint, options: ProbeOptions): Promise<ProbeResult> {
  const endpoint = endpointText(at)
  const { clock } = options
  const began = clock.steady()
  const checks: SyncCheck[] = []
  const nothing = { endpoint, checks, reachable: false, healthy: false, mismatch: false, legacy: false }
  let connected = false
  const add = (check: Omit<SyncCheck, 'endpoint' | 'durationMs'>) =>
    checks.push({ endpoint, durationMs: Math.round(clock.steady() - began), ...check })
  return attempt<ProbeResult>(options, (end) => {
    const fail = (code: string, message: string, httpStatus?: number) => {
      add({ stage: connected ? 'http' : 'tcp', ok: false, code, message, ...(httpStatus && { httpStatus }) })
      return { ...nothing, reachable: connected }
    }
    const headers = { Accept: 'application/json', Connection: 'close' }
    const request = get({ ...at, path: HEALTH_PATH, agent: false, headers }, (response) => {
      const status = response.statusCode ?? 0
      let body = ''
      response.setEncoding('utf8').on('data', (text: string) => {
        body += text
        if (body.length > MAX_BODY_BYTES) end(fail('HEALTH_TOO_LARGE', '主机健康响应超过限制', status))
      })
      response.on('end', () => {
        const device = status === 200 ? healthyDevice(parsed(body)) : null
        const isOther = device !== null && options.expectedId !== undefined && device !== options.expectedId
        if (isOther) {
          const other = fail('DEVICE_CHANGED', '该地址属于另一台同步设备，请刷新附近设备', status)
          end({ ...other, mismatch: true })
        } else if (device) {
          const message = '同步服务身份与协议响应正常'
          add({ stage: 'http', ok: true, code: 'HEALTH_OK', message, httpStatus: status })
          end({ ...nothing, reachable: true, healthy: true })
        } else {
          const unknown = fail(`HTTP_${status}`, 'TCP 与 HTTP 可达；目标未提供当前版本的健康接口', status)
          end({ ...unknown, legacy: status === 404 })
        }
      })
    })
    const failed = (error: Error) => {
      const { code, message } = failure(error)
      end(fail(code, message))
    }
    request.on('response', (response) => response.on('error', failed))
    request.on('error', failed)
    request.on('socket', (socket) =>
      socket.on('connect', () => {
        connected = true
        add({ stage: 'tcp', ok: true, code: 'TCP_OK', message: 'TCP 连接已建立' })
      }),
    )
    return {
      stop: () => request.destroy(),
      cancelled: () => ({ ...nothing, checks: [] }),
      late: () =>
        connected
          ? fail('HTTP_TIMEOUT', 'TCP 已连接，主机未及时完成 HTTP 健康响应')
          : fail('TCP_TIMEOUT', 'TCP 连接超时，尚未到达主机同步服务'),
    }
  })
}

/** Tries whether a session could get through to a host. */
function probeWebSocket(at: Endpoint, options: ProbeOptions): Promise<SyncCheck> {
  const endpoint = endpointText(at)
  const { clock } = options
  const began = clock.steady()
  return attempt<SyncCheck>(options, (end) => {
    const result = (ok: boolean, code: string, message: string, more: Partial<SyncCheck> = {}): SyncCheck => {
      const durationMs = Math.round(clock.steady() - began)
      return { endpoint, stage: 'websocket', ok, code, message, durationMs, ...more }
    }
    const connection = new WebSocket(`ws://${endpoint}${HEALTH_PATH}`, {
      maxPayload: MAX_BODY_BYTES,
      perMessageDeflate: false,
    })
    connection.on('message', (data) => {
      const device = healthyDevice(parsed(String(data)))
      const isExpected = device !== null && [undefined, device].includes(options.expectedId)
      if (isExpected) end(result(true, 'WS_OK', 'WebSocket 通道正常；配对码仍需单独验证'))
      else end(result(false, 'WS_IDENTITY', 'WebSocket 服务身份或协议不匹配'))
    })
    connection.on('unexpected-response', (_request, response) => {
      response.resume()
      const httpStatus = response.statusCode ?? 0
      end(result(false, `HTTP_${httpStatus}`, '主机拒绝 WebSocket 健康握手', { httpStatus }))
    })
    connection.on('error', (error) => {
      const { code, message } = failure(error)
      end(result(false, code, message))
    })
    connection.on('close', () => end(result(false, 'WS_CLOSED', '主机在健康响应前关闭 WebSocket')))
    return {
      stop: () => connection.terminate(),
      cancelled: () => result(false, 'CANCELLED', '检查已取消'),
      late: () => result(false, 'WS_HANDSHAKE_TIMEOUT', 'TCP/HTTP 可达，但 WebSocket 健康检查超时'),
    }
  })
}

/** Tries several addresses, a few at once; answers in their order, without those that were never tried. */
export async function probeEndpoints(
  endpoints: readonly Endpoint[],
  options: ProbeOptions,
): Promise<ProbeResult[]> {
  const all = endpoints.slice(0, MAX_ENDPOINTS)
  if (!all.every(({ host, port }) => lanHost(host) && isPort(port)))
    throw new Error('Invalid LAN probe endpoint')
  const results: (ProbeResult | undefined)[] = all.map(() => undefined)
  const waiting = [...all.entries()]
  const work = async () => {
    for (let next = waiting.shift(); next && !options.signal.aborted; next = waiting.shift()) {
      const [place, endpoint] = next
      const result = await probeHttp(endpoint, options)
      results[place] = result
      if (!options.websocket || !result.healthy || options.signal.aborted) continue
      const check = await probeWebSocket(endpoint, options)
      results[place] = { ...result, checks: [...result.checks, check] }
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
  return results.filter((result) => result !== undefined)
}

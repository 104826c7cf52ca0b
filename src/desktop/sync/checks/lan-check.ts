import type { SyncClock } from '../clock'
import type { Endpoint } from '../wire/addresses'
import type { Diagnostics } from './diagnostics'
import { type ProbeResult, probeEndpoints } from './probes'

const PROBE_MS = 1400
const CHECK_MS = 6500

export interface WayToCheck {
  readonly endpoints: readonly Endpoint[]
  readonly expectedId: string | undefined
  /** What the operator knows it by. */
  readonly target: string
  /** It is this computer's own service. */
  readonly isHost: boolean
  readonly signal: AbortSignal
  readonly clock: SyncClock
  readonly diagnostics: Diagnostics
  changed(): void
}

function verdictOf(results: readonly ProbeResult[], { endpoints, isHost }: WayToCheck) {
  const answers = results.some(
    ({ healthy, checks }) => healthy && checks.at(-1)?.stage === 'websocket' && checks.at(-1)?.ok,
  )
  if (endpoints.length === 0) {
    return ['idle', '请启用本机主机或选择要检查的主机，再验证实际连接'] as const
  }
  if (answers) {
    return isHost
      ? (['ready', '本机同步服务监听与协议自检通过；另一台电脑能否连接仍需从该电脑检查'] as const)
      : (['ready', '已连通选中主机的 TCP、HTTP 与 WebSocket；启用跟随后仍需验证配对码'] as const)
  }
  return results.some(({ reachable }) => reachable)
    ? (['partial', 'TCP 已连通，但同步协议检查未通过；请查看具体检查结果'] as const)
    : (['failed', '尚未连通主机 TCP 端口，请检查主机地址、网络与 Windows 入站权限'] as const)
}

/** Tries the way to a host step by step, and leaves the findings to the operator. */
export async function checkWay(way: WayToCheck): Promise<void> {
  const { endpoints, expectedId, target, isHost, signal, clock, diagnostics, changed } = way
  const listening = isHost ? true : null
  const { revision } = diagnostics
  diagnostics.begin(target, '正在检查同步服务与网络通道', listening)
  changed()
  const late = new AbortController()
  const stopLimit = clock.after(CHECK_MS, () => late.abort())
  const results = await probeEndpoints(endpoints, {
    clock,
    signal: AbortSignal.any([signal, late.signal]),
    timeoutMs: PROBE_MS,
    expectedId,
    websocket: true,
  }).finally(stopLimit)
  // A real connection that came or went meanwhile tells more than these findings.
  if (!signal.aborted && diagnostics.revision === revision) {
    const [state, message] = verdictOf(results, way)
    diagnostics.end(state, message, { checks: results.flatMap(({ checks }) => checks) })
  }
  changed()
}

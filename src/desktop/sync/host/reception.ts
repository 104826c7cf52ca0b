import type { WebSocket } from 'ws'
import type { Scope } from '#shared/scope'
import { OWN_SERVICE } from '../checks/diagnostics'
import { failure } from '../checks/failure'
import type { SyncTools } from '../tools'
import { closeSoon } from '../wire/close-soon'
import { Incoming } from '../wire/incoming'
import { RateWindow } from '../wire/rate-window'
import { type Introduction, introduce, PairingBroken } from './pairing'

const PAIRING_MS = 8000
const MESSAGES_A_SECOND = 30

/**
 * Takes a stranger's connection, and hands it on once he has proved that he knows the code. Whoever is too slow or
 * too loud, or sends what nobody could have sealed, is put out, then and later.
 */
export async function receiveStranger(
  connection: WebSocket,
  session: Scope,
  code: string,
  { clock, createPairing, diagnostics }: SyncTools,
  admit: (introduction: Introduction, messages: Incoming) => void,
): Promise<void> {
  const scope = session.child()
  connection.on('close', () => scope.dispose())
  let isRefused = false
  const refuse = (error: unknown) => {
    // What it sends until the connection has ended changes nothing.
    if (scope.ended || isRefused) return
    isRefused = true
    const isBroken = error instanceof PairingBroken
    const told = isBroken ? failure(error.cause, 'PAIRING_WORKER_FAILED') : failure(error, 'PAIRING_REJECTED')
    diagnostics.record(
      { endpoint: OWN_SERVICE, stage: 'pairing', ok: false, durationMs: 0, ...told },
      isBroken ? '主机配对服务异常，请重新启动软件；本机播放不受影响' : '配对验证未通过；请核对当前配对码',
    )
    if (isBroken) closeSoon(connection, clock, 1011, 'PAIRING_SERVICE_FAILED')
    else closeSoon(connection, clock, 1008, 'PAIRING_REJECTED')
  }
  const rate = new RateWindow(clock, MESSAGES_A_SECOND)
  const messages = new Incoming(connection, refuse, () => rate.pass())
  const stopLimit = scope.add(clock.after(PAIRING_MS, () => connection.terminate()))
  try {
    const pairing = createPairing()
    const closePairing = scope.add(() => pairing.close())
    const introduction = await introduce(connection, messages, pairing, code)
    closePairing()
    stopLimit()
    if (!scope.ended) admit(introduction, messages)
  } catch (error) {
    refuse(error)
  }
}

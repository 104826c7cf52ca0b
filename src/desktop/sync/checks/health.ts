import { isHex32 } from '#shared/sync/projects'
import { isRecord } from '#shared/values'

export const HEALTH_PATH = '/sync-health'
const HEALTH_PROTOCOL = 'ombrixlive-sync-health'

/** How a host shows that it is one, before anybody types a code into it. */
export const healthAnswer = (deviceId: string) => ({
  protocol: HEALTH_PROTOCOL,
  version: 2,
  role: 'host',
  deviceId,
})

/** The device that answers so; null for anything but a host. */
export function healthyDevice(answer: unknown): string | null {
  if (!isRecord(answer) || answer.protocol !== HEALTH_PROTOCOL) return null
  if (answer.version !== 2 || answer.role !== 'host' || !isHex32(answer.deviceId)) return null
  return answer.deviceId
}

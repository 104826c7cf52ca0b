import { useState } from 'react'
import type { SyncDevice, SyncRole } from '#shared/sync/records'

const CODE = /^\d{6}$/
/** Of hosts before the present way of pairing: they say themselves that they need an update. */
const OLDER_CODE = /^[\dA-F]{20}$/

/**
 * What the operator has chosen and typed so far. It lasts as long as the panel is open. Whoever has lost his host most
 * likely wants to follow again.
 */
export function useSyncChoice(devices: readonly SyncDevice[], before: SyncRole) {
  const [role, setRole] = useState<'host' | 'follower'>(before === 'follower' ? 'follower' : 'host')
  const [manual, setManual] = useState(false)
  const [typedHost, typeHost] = useState('')
  const [deviceId, setDeviceId] = useState<string | null>(null)
  const [code, setCode] = useState('')
  const device = devices.find(({ id }) => id === deviceId)
  const host = manual ? typedHost : (device?.host ?? '')
  const isCode = CODE.test(code) || (manual && OLDER_CODE.test(code.replace(/[-\s]/g, '')))
  return {
    role,
    setRole,
    manual,
    typedHost,
    typeHost,
    device,
    host,
    code,
    canPair: host.trim() !== '' && isCode,
    /** The host as the desktop half wants to know it. */
    target: { host, ...(!manual && device && { deviceId: device.id }) },
    setManual(next: boolean) {
      setManual(next)
      setCode('')
    },
    typeCode: (text: string) =>
      setCode(manual ? text.toUpperCase().replace(/[^\dA-F\s-]/g, '') : text.replace(/\D/g, '').slice(0, 6)),
    pick(picked: SyncDevice) {
      setDeviceId(picked.id)
      setRole('follower')
      setManual(false)
      setCode('')
    },
  }
}

export type SyncChoice = ReturnType<typeof useSyncChoice>

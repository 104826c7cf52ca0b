import type { SyncScope } from '#shared/sync/scope'

/** What two computers compare to find out whether they have the same music. */
export async function syncFingerprint({ canonical }: Pick<SyncScope, 'canonical'>): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(canonical))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

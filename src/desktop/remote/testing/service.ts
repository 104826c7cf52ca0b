import { onTestFinished } from 'vitest'
import type { RemoteAction } from '#shared/remote/records'
import type { CommandContext } from '../commands'
import type { RemoteCredentials } from '../credentials'
import type { Pages } from '../http/pages'
import { ProRemote, type ProRemoteOptions } from '../service'

export const PAGES: Pages = new Map([
  ['/', { type: 'text/html; charset=utf-8', content: Buffer.from('<meta content="__REMOTE_BASE__a.png">') }],
  ['/remote.js', { type: 'text/javascript; charset=utf-8', content: Buffer.from('音乐'.repeat(5000)) }],
])

/** What the page publishes of a small show. */
export const published = (more: Record<string, unknown> = {}) => ({
  projectId: 'show',
  projects: [{ id: 'show' }, { id: 'other' }],
  categories: [],
  tracks: [{ id: 'song' }],
  textCues: [{ id: 'sheet', kind: 'program', text: 'Opening' }],
  canSendNotice: true,
  canEditTextCues: true,
  duration: 60,
  sampledAt: Date.now(),
  ...more,
})

/** The real service on this computer; its commands go to `acted`. */
export function createService(...given: Parameters<typeof makeService>) {
  const service = makeService(...given)
  onTestFinished(() => service.remote.end())
  return service
}

/** One that whoever asks has to end. */
export function makeService(options: Partial<ProRemoteOptions> = {}) {
  const saved: RemoteCredentials[] = []
  const told: [what: string, active: boolean][] = []
  const acted: RemoteAction[] = []
  const remote = new ProRemote({
    readPages: async () => PAGES,
    saveCredentials: async (credentials) => void saved.push(credentials),
    onAction: async (action: RemoteAction, _context: CommandContext) => void acted.push(action),
    onInteraction: (active) => void told.push(['interaction', active]),
    onMonitorInterest: (active) => void told.push(['watching', active]),
    service: null,
    network: { readEntries: () => [{ name: 'lo', address: '127.0.0.2', netmask: '' }], platform: 'linux' },
    ...options,
  })
  return { remote, saved, told, acted }
}

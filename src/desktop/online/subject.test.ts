import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopContext } from '../context'
import { createFakeHost } from '../host/fake'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { onlineSubject } from './subject'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

/** What the program asks for in its first ten seconds, by the ends of the addresses. */
async function asked(environment: Record<string, string>, expected: number): Promise<string[]> {
  const fake = createFakeHost()
  const requests: string[] = []
  fake.host.network.requester = () => async (input) => {
    requests.push(String(input).replace(/.*\//, ''))
    return new Response(null, { status: 404 })
  }
  const folder = await temporaryFolder()
  const subject = onlineSubject({
    host: fake.host,
    environment,
    storage: new StateStorage({ platform: 'linux', log: () => {} }),
    folders: { build: folder, user: folder, project: folder },
    emit: () => {},
  } as unknown as DesktopContext)
  for (const { run } of subject.start) run()
  const { operations } = subject
  expect(await operations['ombrixDesktop.checkStartupMessage']()).toBeNull()
  await operations['ombrixDesktop.reportUsageActivity']()
  await vi.advanceTimersByTimeAsync(10_000)
  fake.power.emit('resume', undefined)
  expect(await operations['ombrixDesktop.getHelpContent']()).toMatchObject({ revision: 0 })
  await vi.waitFor(() => expect(new Set(requests).size).toBe(expected), 10_000)
  return requests.sort()
}

test('nothing leaves a program without a service, nor a development run that wasn’t asked to', async () => {
  const OMBRIX_SERVICE = 'http://127.0.0.1:1'
  expect(await asked({ OMBRIX_ONLINE_ENABLE: '1' }, 0)).toEqual([])
  expect(await asked({ OMBRIX_SERVICE }, 0)).toEqual([])
  expect(await asked({ OMBRIX_SERVICE, OMBRIX_ONLINE_ENABLE: '1' }, 4)).toEqual([
    'activity',
    'announcement',
    'developer-info',
    'help-content',
  ])
})

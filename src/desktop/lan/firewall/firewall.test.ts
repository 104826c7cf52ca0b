/*
 * Drives the firewall check and the button for the firewall settings through the operations that
 * lanSubject returns, on a pretended Windows host. Each question to the system is recorded with
 * its environment and stays open until the test answers it or its signal aborts. The control panel
 * is a bare event emitter, so the test decides whether and how it exits. This lets the cases cover
 * shared, replaced and refused questions without starting any program.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FirewallQuestion } from '#shared/lan/bridge'
import { createFakeHost } from '../../host/fake'
import type { Ask } from '../../system/system-programs'
import { lanSubject } from '../subject'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const PROGRAM = 'C:\\Program Files\\nodejs\\node.exe'

function setUp({ syncRoute = null as object | null } = {}) {
  const facts = { platform: 'win32', systemRelease: '10.0.22631', executable: PROGRAM } as const
  const questions: { environment: NodeJS.ProcessEnv; answer(word: string): void }[] = []
  const ask = vi.fn<Ask>(
    (_program, _args, { environment = {}, signal } = {}) =>
      new Promise((answer, reject) => {
        questions.push({ environment, answer })
        // Without this rejection a question that was called off would stay pending for ever, and
        // so would whatever awaits it.
        signal?.addEventListener('abort', () => reject(new Error('ended')))
      }),
  )
  const panel = Object.assign(new EventEmitter(), { unref: vi.fn() })
  const launch = vi.fn(() => panel)
  const { operations } = lanSubject(
    {
      host: createFakeHost(facts).host,
      environment: { SystemRoot: 'D:\\Win' },
      ask,
      launch: launch as never,
    },
    () => syncRoute,
    () => ({ WLAN: [{ family: 'IPv4', address: '10.0.0.2', internal: false, netmask: '' } as never] }),
  )
  const sender = {} as never
  return {
    questions,
    ask,
    panel,
    launch,
    check: (question?: FirewallQuestion) => operations!['ombrixLanFirewall.check']!(sender, question),
    openSettings: () => operations!['relays.openFirewallSettings']!(sender),
  }
}

test('the firewall is asked about this program, and nothing of it stands in the command', async () => {
  const { check, questions, ask } = setUp()
  const answers = [check({ localAddress: '10.0.0.2' }), check({ localAddress: '10.0.0.2' })]
  // Lets pending promise steps run, so that the question has been recorded before it is looked at.
  await vi.advanceTimersByTimeAsync(0)
  expect(questions).toHaveLength(1)
  expect(questions[0]!.environment).toMatchObject({
    ...{ OMBRIX_LAN_PROGRAM: PROGRAM, OMBRIX_LAN_LOCAL: '10.0.0.2', OMBRIX_LAN_PEER: '' },
  })
  const [program, args] = ask.mock.calls[0]!
  expect(program).toBe('D:\\Win\\System32\\WindowsPowerShell\\v1.0\\powershell.exe')
  // What varies travels in the environment; the command's arguments must stay free of it.
  expect(args.join(' ')).not.toContain('10.0.0.2')
  questions[0]!.answer('block-rule')
  const told = { state: 'block-rule', listedAs: 'Node.js' }
  // Two equal checks under way share one question, so a single answer settles both.
  expect(await Promise.all(answers)).toEqual([told, told])
})

test('another question takes the place of one that is under way', async () => {
  const { check, questions } = setUp()
  const first = check()
  await vi.advanceTimersByTimeAsync(0)
  const second = check({ peerAddress: '10.0.0.9' })
  // Nobody answers the first question: the second check alone makes it settle, as unknown.
  expect(await first).toMatchObject({ state: 'unknown' })
  // Text that is none of the script's words must not reach the caller as a state.
  questions[1]!.answer('a long explanation')
  expect(await second).toMatchObject({ state: 'unknown' })
})

test.each<[string, FirewallQuestion, Parameters<typeof setUp>[0]?]>([
  ['an address that is not this computer’s', { localAddress: '10.0.0.3' }],
  ['an empty address', { localAddress: '' }],
  ['a peer on this computer itself', { peerAddress: '127.0.0.1' }],
  ['a text that is no address', { peerAddress: '10.0.0.1; exit' }],
  ['sync over several networks', { source: 'sync' }, { syncRoute: { ambiguous: true } }],
])('%s is answered at once', async (_, question, options) => {
  const { check, ask } = setUp(options)
  expect(await check(question)).toMatchObject({ state: 'unknown' })
  expect(ask).not.toHaveBeenCalled()
})

test.each([
  ['ends well', 0, true],
  ['ends badly', 1, false],
  ['stays open', null, true],
])('a control panel that %s', async (_, code, opened) => {
  const { openSettings, panel, launch } = setUp()
  const answers = [openSettings(), openSettings()]
  // No exit event comes in this case. A panel still open after 1500 ms counts as opened, while an
  // exit code of 1 before that counts as failed.
  if (code === null) await vi.advanceTimersByTimeAsync(1500)
  else panel.emit('exit', code)
  expect(await Promise.all(answers)).toEqual([opened, opened])
  // The second call came while the first was waiting, so both share one launch and one result.
  expect(launch).toHaveBeenCalledTimes(1)
})

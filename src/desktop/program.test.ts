import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readStartArguments } from '#shared/bridge/start-arguments'
import { preventable } from './host/events'
import { createFakeHost, type FakeHost, type HostFacts } from './host/fake'
import type { HostWindow } from './host/host'
import { startPlayer } from './program'
import { temporaryFolder } from './testing/folder'

let folder: string
let data: string
let running: FakeHost[]

beforeEach(async () => {
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  vi.spyOn(process, 'on').mockReturnValue(process)
  running = []
  folder = await temporaryFolder()
  data = join(folder, '数据 data')
  for (const [path, text] of [
    ['bridge/bridge.js', ''],
    ['server/package.json', '{"type":"module"}'],
    ['server/index.js', `export default { fetch: () => new Response('page') }`],
  ] as const) {
    await mkdir(join(folder, path, '..'), { recursive: true })
    await writeFile(join(folder, path), text)
  }
})
afterEach(async () => {
  for (const fake of running) fake.app.emit('willQuit', preventable())
  vi.restoreAllMocks()
  process.exitCode = undefined
})

async function start(facts: HostFacts = {}, prepare = (_fake: FakeHost) => {}): Promise<FakeHost> {
  const fake = createFakeHost(facts)
  running.push(fake)
  prepare(fake)
  await startPlayer(fake.host, { buildFolder: folder, environment: { OMBRIX_USER_DATA_DIR: data } })
  return fake
}

const called = (fake: FakeHost, name: string) => fake.calls.filter(([call]) => call === name)

test('the window opens with the page, in the theme and language of the operator', async () => {
  await mkdir(data)
  await writeFile(join(data, 'ui-preferences.json'), '{"locale":"en","theme":"dark"}')
  const fake = await start()
  const [window] = fake.windows
  if (!window || !('bridge' in window.options)) throw new Error('No main window')
  const { initialUiPreferences } = readStartArguments(window.options.bridge?.arguments ?? [])
  expect(initialUiPreferences).toMatchObject({ locale: 'en', theme: 'dark' })
  expect(window.options.background).toBe('#090909')
  expect(window.visible).toBe(true)
  expect(called(fake, 'setColourScheme')).toEqual([['setColourScheme', 'dark']])

  const request = { address: window.address, method: 'GET', headers: {}, page: window.page }
  const answer = await fetch(window.address, { headers: fake.headerRule(request) })
  expect(await answer.text()).toBe('page')
  expect((await fetch(window.address, { headers: fake.headerRule({ ...request, page: 7 }) })).status).toBe(
    403,
  )
})

test('the next start finds the operator’s outputs again: same port, same folder', async () => {
  const first = await start()
  const [before] = first.windows
  first.app.emit('willQuit', preventable())
  const second = await start()
  expect(second.windows[0]?.address).toBe(before?.address)
})

test('a second start touches nothing and brings the first window to the front', async () => {
  const first = await start()
  const files = await readdir(data)
  const second = await start({}, (fake) => {
    fake.locked = false
  })
  expect(second.windows).toEqual([])
  expect(called(second, 'quit')).toHaveLength(1)
  expect(await readdir(data)).toEqual(files)
  const window = first.windows[0]!
  window.minimise()
  const focused = vi.fn()
  window.on('focus', focused)
  first.secondStart()
  expect(window.minimised).toBe(false)
  expect(focused).toHaveBeenCalled()
})

test('a start that fails says why and lets go of everything', async () => {
  await rm(join(folder, 'server'), { recursive: true })
  const fake = await start()
  expect(called(fake, 'error')).toEqual([
    ['error', expect.stringContaining('无法启动'), expect.stringContaining('缺少离线应用文件')],
  ])
  expect(called(fake, 'quit')).toHaveLength(1)
  expect(process.exitCode).toBe(1)
  expect(fake.host.windows.all()).toEqual([])
})

test('a data folder that takes no files is named as the reason in words', async () => {
  const fake = await start({}, ({ host }) => {
    host.app.lock = async () => {
      throw Object.assign(new Error('listen EACCES: permission denied'), { code: 'EACCES' })
    }
  })
  expect(called(fake, 'error')).toEqual([
    ['error', expect.anything(), expect.stringContaining('没有权限写入项目文件夹')],
  ])
})

test.each([
  ['before its page has come', (window: HostWindow) => queueMicrotask(() => window.destroy())],
  [
    'while its page comes',
    (window: HostWindow) => {
      window.load = async () => window.destroy()
    },
  ],
])('a window that is closed %s ends the program without a word', async (_, close) => {
  const fake = await start({}, ({ host }) => {
    const open = host.windows.open
    host.windows.open = (options) => {
      const window = open(options)
      close(window)
      return window
    }
  })
  expect(called(fake, 'error')).toEqual([])
  expect(called(fake, 'quit')).toHaveLength(1)
})

test('a closed player ends and can be opened again, on macOS too; it stays only where an icon calls it back', async () => {
  const close = (fake: FakeHost) => {
    fake.windows.at(-1)?.destroy()
    fake.app.emit('allWindowsClosed')
  }
  const first = await start({ platform: 'darwin' })
  close(first)
  expect(called(first, 'quit')).toHaveLength(1)
  first.app.emit('willQuit', preventable())

  const stays = await start({ platform: 'darwin', features: { callsBack: true } })
  close(stays)
  expect(called(stays, 'quit')).toEqual([])
  stays.app.emit('activate')
  await vi.waitFor(() => expect(stays.windows[1]?.visible).toBe(true))
})

test('a first page that does not load ends the start, and closing that window ends the program', async () => {
  const fake = await start({}, ({ host }) => {
    const open = host.windows.open
    host.windows.open = (options) => {
      const window = open(options)
      window.load = async () => {
        throw new Error('ERR_FAILED')
      }
      return window
    }
  })
  expect(called(fake, 'error')).toHaveLength(1)
  fake.windows[0]?.destroy()
  fake.app.emit('allWindowsClosed')
  expect(called(fake, 'quit')).toHaveLength(2)
})

test('a quit that comes before there is a window waits for the start', async () => {
  const quit = preventable()
  const fake = await start({}, ({ host, app }) => {
    host.app.ready = async () => app.emit('beforeQuit', quit)
  })
  expect(quit.prevented).toBe(true)
  expect(called(fake, 'quit')).toHaveLength(1)
})

test('what is still being written holds the end of the program', async () => {
  const fake = await start()
  const window = fake.windows[0]!
  const saved = fake.ask(window, 'pro-settings:set', 'control', { channel: 3 })
  const quit = preventable()
  fake.app.emit('willQuit', quit)
  expect(quit.prevented).toBe(true)
  await saved
  await vi.waitFor(() => expect(called(fake, 'quit')).toHaveLength(1), 10_000)
  expect(await readFile(join(data, 'pro-settings-control.json'), 'utf8')).toBe('{"channel":3}')
  const again = preventable()
  fake.app.emit('willQuit', again)
  expect(again.prevented).toBe(false)
  await expect(fetch(window.address)).rejects.toThrow()
})

test('what can not be written does not hold the end of the program for ever', async () => {
  const fake = await start()
  await mkdir(join(data, 'pro-settings-monitorDisplay.json'))
  await fake.ask(fake.windows[0]!, 'monitor-display:save', { version: 1, monitors: { 1: { scale: 120 } } })
  const quit = preventable()
  fake.app.emit('willQuit', quit)
  expect(quit.prevented).toBe(true)
  await vi.waitFor(() => expect(called(fake, 'quit')).toHaveLength(1))
  const again = preventable()
  fake.app.emit('willQuit', again)
  expect(again.prevented).toBe(false)
})

test('a page that dies leaves no screen on: the next one begins with its show unlocked', async () => {
  const fake = await start()
  const window = fake.windows[0]!
  await fake.ask(window, 'power:prevent-sleep', true)
  expect(fake.blockers.map(({ active }) => active)).toEqual([true])
  window.events.emit('pageGone', { reason: 'crashed', exitCode: 1 })
  expect(fake.blockers.map(({ active }) => active)).toEqual([false])
})

test('the page can ask for whatever its table names', async () => {
  const fake = await start()
  const window = fake.windows[0]!
  expect(await fake.ask(window, 'state:load')).toMatchObject({ data: null })
  expect(await fake.ask(window, 'song-transfer:status')).toMatchObject({ inbox: [] })
})

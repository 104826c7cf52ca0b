import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, type Mock, onTestFinished, test, vi } from 'vitest'
import { processFacts } from '../../../system/process-facts.mjs'
import { temporaryFolder } from '../../../testing/folder'
import { Browser } from './browser'

const ADDRESS = 'http://127.0.0.1:9/'
const LOOK = { width: 100, height: 100, background: '#000000' }
const LONG_MS = 20_000

let folder: string
let gone: Mock<() => void>
let tellLate: Mock<() => () => void>
const takeAway = vi.fn()

beforeEach(async () => {
  folder = await temporaryFolder()
  gone = vi.fn()
  tellLate = vi.fn(() => takeAway)
  takeAway.mockClear()
})

/** Its starts go as planned, one after the other. Each has the profile, unless it hands on, and a helper that stays. */
async function prepare(
  plan: string[],
  patience: Partial<Record<'first' | 'again' | 'untilTold' | 'beside', number>>,
): Promise<Browser> {
  const executable = join(folder, 'browser')
  const script = `#!/bin/sh
cd "${folder}"
sleep 60 &
echo $$ $! >> starts
plan=$(sed -n "$(wc -l < starts) p" plan)
[ "$plan" = "hands on" ] || ln -s here-$$ SingletonLock
exec "${process.execPath}" "${join(import.meta.dirname, 'pretended-browser.mjs')}" "$plan" "$@"
`
  await writeFile(executable, script, { mode: 0o755 })
  await writeFile(join(folder, 'plan'), `${plan.join('\n')}\n`)
  const browser = new Browser(
    {
      executable: () => executable,
      profile: () => folder,
      asRoot: false,
      testPort: false,
      scheme: () => 'dark',
      tellLate,
      report: () => {},
    },
    {
      ...{ first: LONG_MS, firstOfSnap: LONG_MS, again: LONG_MS, untilTold: LONG_MS, beside: LONG_MS },
      ...patience,
    },
  )
  browser.on('gone', gone)
  onTestFinished(() => browser.kill())
  return browser
}

/** The process of each start, and its helper. */
async function starts(): Promise<[browser: number, helper: number][]> {
  const lines = (await readFile(join(folder, 'starts'), 'utf8')).trim().split('\n')
  return lines.map((line) => line.split(' ').map(Number) as [number, number])
}

async function left(ids: readonly number[] = []): Promise<number[]> {
  const facts = await Promise.all(ids.map(processFacts))
  return ids.filter((_, at) => facts[at])
}

/** A killed process has let go of all that it held a moment before it is gone. */
const allGone = (ids: readonly number[] = []) =>
  vi.waitFor(async () => expect(await left(ids)).toEqual([]), 3_000)

test.each(['hangs', 'answers', 'ends'])(
  'a browser that %s and opens no window is ended wholly and started once more',
  async (fault) => {
    const browser = await prepare([fault, 'opens'], { first: 1_000 })
    const page = await browser.open(ADDRESS, LOOK)
    const [first, second] = await starts()
    expect(page.id).toBe(`page of ${second![0]}`)
    await allGone(first)
    // The second one is the browser now, and the end of the first none of its own.
    await browser.call('Target.getTargets')
    expect(gone).not.toHaveBeenCalled()
  },
)

test('a browser that hangs for good is told about long before its time is over, and in another way', async () => {
  const browser = await prepare(['hangs', 'hangs'], { first: 300, untilTold: 100, again: 2_000 })
  const opening = expect(browser.open(ADDRESS, LOOK)).rejects.toThrow('浏览器没有打开窗口')
  await vi.waitFor(() => expect(tellLate).toHaveBeenCalled(), 10_000)
  expect(takeAway).not.toHaveBeenCalled()
  await opening
  expect([takeAway.mock.calls.length, browser.isStuck]).toEqual([1, true])
})

test('a program that ends while its browser hangs leaves none, and starts none', async () => {
  const browser = await prepare(['hangs', 'opens'], {})
  const opening = expect(browser.open(ADDRESS, LOOK)).rejects.toThrow()
  await vi.waitFor(starts, 10_000)
  await browser.close()
  await opening
  const all = await starts()
  expect(all).toHaveLength(1)
  await allGone(all.flat())
})

test('a further window that doesn’t open leaves the running browser alone', async () => {
  const browser = await prepare(['opens', 'hands on'], { beside: 1_000 })
  await browser.open(ADDRESS, LOOK)
  await expect(browser.open(ADDRESS, LOOK)).rejects.toThrow('浏览器没有打开窗口')
  const [first, second] = await starts()
  expect(await left(first)).toEqual(first)
  await allGone(second)
})

test('a helper that hangs doesn’t hide the end of its browser', async () => {
  const browser = await prepare(['opens'], {})
  await browser.open(ADDRESS, LOOK)
  const [[id, helper]] = (await starts()) as [[number, number]]
  process.kill(id, 'SIGKILL')
  await vi.waitFor(() => expect(gone).toHaveBeenCalled(), 10_000)
  await allGone([helper])
})

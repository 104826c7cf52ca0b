import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { showPackageReporter } from './progress'
import { type TransferTask, TransferTasks } from './transfer-tasks'

const ID = 'transfer-1'
const untilAborted = ({ signal }: TransferTask) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(new Error('stopped'))))

test('a cancellation is answered when nothing runs any more, and only its own page can ask for it', async () => {
  const transfers = new TransferTasks()
  const running = transfers.run(1, ID, 'show-export', untilAborted)
  await expect(transfers.run(1, ID, 'show-import', untilAborted)).rejects.toThrow('标识无效')
  await expect(transfers.run(1, 'short', 'show-import', untilAborted)).rejects.toThrow('标识无效')
  expect(await transfers.cancel(2, ID)).toEqual({ ended: true })
  expect(transfers.active).toBe(true)
  const canceled = transfers.cancel(1, ID)
  await expect(running).rejects.toThrow('stopped')
  expect(await canceled).toEqual({ ended: true })
  expect(transfers.active).toBe(false)
})

test('after its commit a transfer runs to its end', async () => {
  const transfers = new TransferTasks()
  let finish = (_: string) => {}
  const running = transfers.run(1, ID, 'show-export', async (task) => {
    task.commit()
    const answer = await new Promise<string>((resolve) => {
      finish = resolve
    })
    task.check()
    return answer
  })
  await Promise.resolve()
  await expect(transfers.end(10)).rejects.toThrow('请稍后再关闭')
  finish('done')
  expect(await running).toBe('done')
})

test('progress is told at most every 150 ms, but each phase and each end at once', () => {
  const window = createFakeHost().open({
    title: '',
    width: 1,
    height: 1,
    minWidth: 1,
    minHeight: 1,
    background: '',
  })
  let now = 0
  let sounding = true
  let refresh = () => {}
  const task = {
    id: ID,
    kind: 'music-export',
    cancellable: true,
    setRefreshProgress: (run: () => void) => {
      refresh = run
    },
  } as TransferTask
  const report = showPackageReporter({
    ...{ window, task, operation: 'export', now: () => now, sounding: () => sounding },
  })
  const at = (time: number, phase: 'preparing' | 'copying', done: number) => {
    now = time
    report({ phase, done, total: 9 })
  }
  at(0, 'preparing', 0)
  at(100, 'preparing', 1)
  at(101, 'copying', 0)
  at(200, 'copying', 3)
  at(251, 'copying', 4)
  at(252, 'copying', 9)
  sounding = false
  refresh()
  const told = window.sent.map(
    ([, progress]) => progress as { phase: string; done: number; playbackProtected: boolean },
  )
  expect(told.map(({ phase, done, playbackProtected }) => `${phase} ${done} ${playbackProtected}`)).toEqual([
    'preparing 0 false',
    'copying 0 true',
    'copying 4 true',
    'copying 9 true',
    'copying 9 false',
  ])
  window.destroy()
  refresh()
})

import type { Operations } from './bridge/gate'
import type { QuitHold, QuitStep } from './quit'
import type { SettingsArea } from './settings/areas'
import type { StartStep } from './start'
import { type CloseSteps, type Drainable, exit } from './windows/close-handshake'
import type { PageEnding } from './windows/page-endings'

/** What one subject adds to the desktop half. */
export interface Subject {
  /** Done behind the window, which is opening by then, and before its page is there. */
  start?: readonly StartStep[]
  /** What the page can ask of it. */
  operations?: Operations
  /** What the page stores with it. */
  settings?: readonly SettingsArea[]
  /** What stops when the page goes away. */
  pageEndings?: readonly PageEnding[]
  /** What a close waits for. */
  closing?: Partial<CloseSteps>
  /** What holds the end of the program, and what is released then. */
  quit?: { holds?: readonly QuitHold[]; steps?: readonly QuitStep[] }
}

/** The lists of the program, each in the order of its subjects. */
export function joinSubjects(subjects: readonly Subject[]) {
  const all = <T>(list: (subject: Subject) => readonly T[] | undefined): T[] =>
    subjects.flatMap((subject) => list(subject) ?? [])
  const closing = {
    endings: all(({ closing }) => closing?.endings),
    queues: all(({ closing }) => closing?.queues),
    busy: all(({ closing }) => closing?.busy),
  } satisfies CloseSteps
  return {
    start: all((subject) => subject.start),
    operations: all(({ operations }) => operations && [operations]),
    settings: all(({ settings }) => settings),
    pageEndings: all(({ pageEndings }) => pageEndings),
    closing,
    quit: {
      holds: [...closing.queues.map(unwritten), ...all(({ quit }) => quit?.holds)],
      steps: all(({ quit }) => quit?.steps),
    },
  }
}

/** A window can go without a close, and what it has sent is still being written then. */
const unwritten = (queue: Drainable): QuitHold => ({
  busy: () => !queue.idle,
  finish: () => queue.drain(exit),
  failure: '关闭前保存项目失败',
})

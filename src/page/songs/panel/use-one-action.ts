import { useRef, useState } from 'react'
import { failureText } from '#shared/text/failure-text'

export interface OneAction {
  readonly busy: boolean
  /** What went wrong with the last one; empty while nothing is wrong. */
  readonly failure: string
  /** Does nothing while another one runs. */
  run(work: () => Promise<void>): void
}

/** What the panel does, one thing at a time. */
export function useOneAction(): OneAction {
  const running = useRef(false)
  const [state, setState] = useState({ busy: false, failure: '' })

  async function perform(work: () => Promise<void>): Promise<void> {
    if (running.current) return
    running.current = true
    setState({ busy: true, failure: '' })
    const failure = await work().then(
      () => '',
      (error) => failureText(error) || '操作未完成，请重试',
    )
    running.current = false
    setState({ busy: false, failure })
  }
  return { ...state, run: (work) => void perform(work) }
}

import { useEffect, useLayoutEffect, useRef, useState } from 'react'

interface Pending<Value> {
  value: Value
  /** The window that shows the control: another one may draw no frames. */
  view: Window
  frame: number
}

/** Hands on the newest of the values that come between two frames. */
function createFrameChange<Value>(receive: (value: Value) => void) {
  let pending: Pending<Value> | null = null

  function take(): Pending<Value> | null {
    const taken = pending
    pending = null
    taken?.view.cancelAnimationFrame(taken.frame)
    return taken
  }
  function flush(): void {
    const taken = take()
    if (taken) receive(taken.value)
  }
  return {
    push(value: Value, view: Window): void {
      if (pending) pending.value = value
      else pending = { value, view, frame: view.requestAnimationFrame(flush) }
    },
    /** At once: the gesture has ended. */
    flush,
    drop: () => void take(),
  }
}

/** For what is dragged: one change for each frame at most, and none once the control is gone. */
export function useFrameChange<Value>(receive: (value: Value) => void) {
  const latest = useRef(receive)
  useLayoutEffect(() => {
    latest.current = receive
  })
  const [change] = useState(() => createFrameChange<Value>((value) => latest.current(value)))
  useEffect(() => change.drop, [change])
  return change
}

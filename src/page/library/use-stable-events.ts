import { useLayoutEffect, useRef, useState } from 'react'

type Event = (...details: never[]) => unknown

/**
 * The same record with each event replaced by a function that never changes and calls the newest one. A memoised
 * view is then drawn again for new data alone, or when an event comes or goes.
 */
export function useStableEvents<Props extends object, Key extends keyof Props>(
  props: Props,
  keys: readonly Key[],
): Props {
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const [forward] = useState(
    () =>
      new Map(
        keys.map((key) => [
          key,
          (...details: never[]) => (latest.current[key] as Event | undefined)?.(...details),
        ]),
      ),
  )
  const stable = { ...props }
  for (const [key, call] of forward) if (props[key]) stable[key] = call as Props[Key]
  return stable
}

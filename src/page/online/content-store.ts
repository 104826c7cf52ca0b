import { type Observable, observable } from '#shared/observable'
import type { Revised } from '#shared/online/records'
import type { Stop } from '#shared/scope'

interface Source<Content> {
  read(): Promise<Content | null>
  follow(changed: (content: Content) => void): Stop
}

/**
 * What the makers have published last. The desktop half is first asked when somebody looks, and each later
 * publication reaches an open panel at once.
 */
export function createContentStore<Content extends Revised>(
  initial: Content,
  source: Source<Content> | undefined,
  ending: { add(stop: Stop): unknown },
): Observable<Content> {
  const content = observable(initial)
  let accepted = false
  let reading = false
  let follows = false

  function accept(next: Content | null): void {
    const { revision } = content.get()
    if (!next || next.revision < revision || (accepted && next.revision === revision)) return
    accepted = true
    content.set(next)
  }
  function look(): void {
    if (!source) return
    if (!follows) ending.add(source.follow(accept))
    follows = true
    if (accepted || reading) return
    reading = true
    source
      .read()
      .then(accept)
      .catch(() => {})
      .finally(() => {
        reading = false
      })
  }

  return {
    get: content.get,
    subscribe(changed) {
      look()
      return content.subscribe(changed)
    },
  }
}

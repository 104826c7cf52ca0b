export interface Store {
  read(key: string): string | null
  write(key: string, value: string): void
}

/** A storage of the browser that never fails: where it is refused, a value lasts as long as the page. */
export function guardedStore(storage: () => Storage): Store {
  const unsaved = new Map<string, string>()
  return {
    read(key) {
      try {
        return unsaved.get(key) ?? storage().getItem(key)
      } catch {
        return null
      }
    },
    write(key, value) {
      try {
        storage().setItem(key, value)
        unsaved.delete(key)
      } catch {
        unsaved.set(key, value)
      }
    },
  }
}

/** Kept by this browser. */
export const kept = guardedStore(() => localStorage)
/** Kept by this tab. */
export const keptInTab = guardedStore(() => sessionStorage)

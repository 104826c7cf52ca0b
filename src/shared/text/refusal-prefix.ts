const REFUSAL = /^Error invoking remote method '[^'\r\n]+': (?:Error: )?([\s\S]+)$/

/** The inner message of a request that the bridge refused, or null where the text has no such prefix. */
export function refusalMessage(text: string): string | null {
  return REFUSAL.exec(text)?.[1] ?? null
}

import { refusalMessage } from '#shared/text/refusal-prefix'

/** What a failure says to the operator; a refused request says it behind the bridge's own words. */
export function failureText(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return refusalMessage(message) ?? message
}

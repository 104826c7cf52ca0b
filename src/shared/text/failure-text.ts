import { refusalMessage } from './refusal-prefix'

/** What a failure says to the operator; a refused request says it behind the bridge's own words. Empty when it says nothing. */
export function failureText(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return refusalMessage(message) ?? message
}

/** Some words for whatever was thrown. */
export const thrownText = (thrown: unknown): string =>
  thrown instanceof Error ? thrown.message : String(thrown)

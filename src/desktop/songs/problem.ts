/** A failure that a phone is told: the status of its answer, and the words. */
export interface Problem extends Error {
  readonly status: number
}

/** Phones read Chinese, whatever language the window speaks: nothing here passes the dictionary. */
export const problem = (status: number, message: string, cause?: unknown): Problem =>
  Object.assign(new Error(message, cause === undefined ? undefined : { cause }), { status })

export const isProblem = (error: unknown): error is Problem =>
  error instanceof Error && typeof (error as Partial<Problem>).status === 'number'

/** An error whose message says everything; its stack helps nobody. */
export class ToldError extends Error {}

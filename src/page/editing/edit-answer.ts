/** What became of a request: null when it is done, else why not, in words; empty when they have been said elsewhere. */
export type Answer = string | null

/**
 * A computer that says nothing for so many milliseconds has lost the network, or is asleep. After a cable was out for a
 * moment, TCP alone is silent for up to seven seconds.
 */
export const LOST_AFTER_MS = 9000

/** One decimal, and never "-0.0". */
export const oneDecimal = (value: number) => (Math.round(value * 10) / 10 || 0).toFixed(1)

/**
 * 1.26 gives "+1.3", but 0.04 rounds to zero and stays "0.0" without a plus.
 */
export const signed = (value: number) => (Math.round(value * 10) > 0 ? '+' : '') + oneDecimal(value)

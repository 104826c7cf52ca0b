/** Asks for what is played, where Windows would bring what comes in. */
export const LOOPBACK = 0x0002_0000

const OUTPUTS = { flow: 0, flags: LOOPBACK }
const INPUTS = { flow: 1, flags: 0 }

/** Outputs are heard. Only Wine can't do that: its trial says "--inputs", and hears inputs in their place. */
export const HEARD = process.argv.includes('--inputs') ? INPUTS : OUTPUTS

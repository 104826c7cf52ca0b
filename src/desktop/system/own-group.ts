/**
 * For a program that works beside the player: it gets a process group of its own, so that Ctrl+C in the terminal reaches
 * the player alone, which may stay. On Windows that would open a console.
 */
export const OWN_GROUP = { detached: process.platform !== 'win32' }

/** For our own such programs as they start: on Windows the console tells them of Ctrl+C, too. The player ends them. */
export const ignoreInterrupt = () => void process.on('SIGINT', () => {})

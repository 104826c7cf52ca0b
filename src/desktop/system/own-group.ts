/**
 * For a program that works beside the player: it gets a process group of its own, so that Ctrl+C in the terminal reaches
 * the player alone, which may stay. On Windows that would open a console.
 */
export const OWN_GROUP = { detached: process.platform !== 'win32' }

/**
 * For a program that works beside the player: Ctrl+C in the terminal reaches the player alone, which may stay. It gets
 * a process group of its own, and on Windows a console without a window: there, a console tells all programs in it.
 */
export const OWN_GROUP = { detached: process.platform !== 'win32', windowsHide: true }

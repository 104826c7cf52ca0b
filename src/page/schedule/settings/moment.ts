/** As the computer writes a date with its time. */
export const momentText = (at: number) => new Date(at).toLocaleString()

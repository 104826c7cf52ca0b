/** The name itself when it is free, else the name with the first free number from " (2)" upward. */
export function uniqueName(name: string, taken: Iterable<string>): string {
  const names = new Set(taken)
  let free = name
  for (let number = 2; names.has(free); number += 1) free = `${name} (${number})`
  return free
}

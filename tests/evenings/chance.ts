/** The same choices for the same seed. */
export function chanceOf(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    const mixed = Math.imul(state ^ (state >>> 15), state | 1)
    const more = mixed ^ (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61))
    return ((more ^ (more >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    next,
    is: (probability: number) => next() < probability,
    from: (least: number, most: number) => least + next() * (most - least),
    pick: <T>(all: readonly T[]) => all[Math.floor(next() * all.length)]!,
  }
}

export type Chance = ReturnType<typeof chanceOf>

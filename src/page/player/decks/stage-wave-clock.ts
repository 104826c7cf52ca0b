import type { Stop } from '#shared/scope'

/** Seconds of a card's media, or nothing while it doesn't sound. */
export type PositionReader = (trackId: string) => number | undefined

interface Subscription {
  readonly order: number
  readonly listener: (seconds: number) => void
}

/**
 * The audience of the smooth painter. A view asks for one card and is given, at display rate, the
 * position read straight from the card's deck.
 */
export function createStageWaveClock() {
  const cards = new Map<string, Set<Subscription>>()
  const demand = new Set<() => void>()
  let reader: PositionReader | null = null
  let orders = 0

  const tellDemand = () => {
    for (const changed of [...demand]) changed()
  }
  const valid = (seconds: number | undefined) =>
    seconds !== undefined && Number.isFinite(seconds) && seconds >= 0 ? seconds : undefined

  return {
    /** The newest reader counts; the answer takes it away again. */
    installReader(read: PositionReader): Stop {
      reader = read
      return () => {
        if (reader === read) reader = null
      }
    },

    read(trackId: string): number | undefined {
      try {
        return valid(reader?.(trackId))
      } catch {
        return undefined
      }
    },

    hasSubscribers: () => cards.size > 0,

    /** Called when the first view comes and when the last one has gone. */
    subscribeDemand(changed: () => void): Stop {
      demand.add(changed)
      return () => demand.delete(changed)
    },

    subscribe(trackId: string, listener: Subscription['listener']): Stop {
      const idle = cards.size === 0
      const own = { order: ++orders, listener }
      cards.set(trackId, (cards.get(trackId) ?? new Set()).add(own))
      if (idle) tellDemand()
      return () => {
        const group = cards.get(trackId)
        if (!group?.delete(own) || group.size > 0) return
        cards.delete(trackId)
        if (cards.size === 0) tellDemand()
      }
    },

    /** Gives every view its position; one failing view keeps no other from its own, and is reported after. */
    paint(read: PositionReader): void {
      const failures: unknown[] = []
      const attempt = (step: () => void) => {
        try {
          step()
        } catch (error) {
          failures.push(error)
        }
      }
      // Who comes during this paint waits for the next one.
      const newest = orders
      for (const [trackId, group] of cards) {
        attempt(() => {
          const seconds = valid(read(trackId))
          if (seconds === undefined) return
          for (const { order, listener } of group) {
            if (order <= newest) attempt(() => listener(seconds))
          }
        })
      }
      if (failures.length > 0) throw failures[0]
    },
  }
}

export type StageWaveClock = ReturnType<typeof createStageWaveClock>

/** The one of the page: the Player paints, the stage waveform draws. */
export const stageWaveClock = createStageWaveClock()

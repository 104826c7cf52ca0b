import type { Category, Track } from '../../show/records'
import type { Accepts } from './rules'

/** The host's show, as far as a card's settings name other parts of it. */
export interface HostShow {
  /** -1 for no category. */
  categoryAt(id: string): number
  orderOf(id: string): number
  /** Of the room in which the card goes on, where the followers know of it. */
  standbyOf(card: Track): number | undefined
  /** Where each music card stands among the music. */
  readonly places: ReadonlyMap<string, number>
}

/** The follower's show while it takes settings over. */
export interface FollowerShow {
  readonly categories: readonly Category[]
  readonly music: readonly Track[]
}

/** One field of a card on its way: what may arrive, how the host reads it, and what a follower makes of it. */
export interface SyncField<Item, Name extends keyof Item, Card> {
  readonly accepts: Accepts
  /** A host sends it only where it means something, or is understood. */
  readonly optional?: true
  /** Undefined leaves an optional field out. */
  read(card: Card, host: HostShow): Item[Name] | undefined
  take(value: Item[Name] | undefined, own: Card, show: FollowerShow, item: Item): Partial<Card>
}

export type SyncFields<Item, Card> = {
  readonly [Name in keyof Item]-?: SyncField<Item, Name, Card>
}

type AnyField = SyncField<Record<string, unknown>, string, unknown>

const entries = (fields: object) => Object.entries(fields) as [string, AnyField][]

/** Reads a card with a table of fields. */
export function readFields<Item, Card>(fields: SyncFields<Item, Card>, card: Card, host: HostShow): Item {
  const item: Record<string, unknown> = {}
  for (const [name, field] of entries(fields)) {
    const value = field.read(card, host)
    if (value !== undefined) item[name] = value
  }
  return item as Item
}

/** What a card becomes with what has arrived. */
export function takeFields<Item extends object, Card>(
  fields: SyncFields<Item, Card>,
  item: Item,
  own: Card,
  show: FollowerShow,
): Partial<Card> {
  const received = item as Record<string, unknown>
  return Object.assign(
    {},
    ...entries(fields).map(([name, field]) => field.take(received[name], own, show, received)),
  )
}

export function acceptFields(
  fields: object,
  item: Readonly<Record<string, unknown>>,
  received: Parameters<Accepts>[1],
): boolean {
  const table = fields as Record<string, AnyField>
  if (!Object.keys(item).every((name) => Object.hasOwn(table, name))) return false
  return entries(table).every(([name, { accepts, optional }]) =>
    Object.hasOwn(item, name) ? accepts(item[name], received) : optional === true,
  )
}

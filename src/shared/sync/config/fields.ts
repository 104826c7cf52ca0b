import type { Category, Track } from '../../show/records'
import type { SyncConfig } from './records'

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

/** What a value is judged against: the settings that it came in, and the card that it is for. */
export interface Received {
  readonly config: SyncConfig
  /** The card as it came; its other fields may be anything. */
  readonly card: Readonly<Record<string, unknown>>
  /** Seconds of the same file on this computer. */
  readonly duration: number
  readonly place: number
}

/**
 * One field of a card on its way: what may arrive, how the host reads it, and what a follower makes of it. A value of
 * undefined is a field that was left out.
 */
interface SyncField<Value, Item, Card, Patch> {
  accepts(value: unknown, received: Received): value is Value
  read(card: Card, host: HostShow): Value
  take(value: Value, own: Card, show: FollowerShow, item: Item): Patch
}

/** How each field of `Item` comes from a card, and what it changes of one. */
export type SyncFields<Item, Card, Patch = Partial<Card>> = {
  readonly [Name in keyof Item]-?: SyncField<Item[Name], Item, Card, Patch>
}

/** A record of one field. */
export const only = <Name extends string, Value>(name: Name, value: Value) =>
  ({ [name]: value }) as Record<Name, Value>

/** Reads a card with a table of fields, all but the hidden ones. */
export function readFields<Item, Card, Patch>(
  fields: SyncFields<Item, Card, Patch>,
  card: Card,
  host: HostShow,
  hidden: readonly (keyof Item)[] = [],
): Item {
  const item: Partial<Item> = {}
  for (const name in fields) {
    const value = hidden.includes(name) ? undefined : fields[name].read(card, host)
    if (value !== undefined) item[name] = value
  }
  return item as Item
}

/** What a card becomes with what has arrived. */
export function takeFields<Item, Card, Patch extends object>(
  fields: SyncFields<Item, Card, Patch>,
  item: Item,
  own: Card,
  show: FollowerShow,
): Patch {
  const patch = {}
  for (const name in fields) Object.assign(patch, fields[name].take(item[name], own, show, item))
  return patch as Patch
}

/** Whether the table knows each field that has come, and can use what is in it. */
export function acceptFields(
  fields: Readonly<Record<string, { accepts(value: unknown, received: Received): boolean }>>,
  received: Received,
): boolean {
  const { card } = received
  return (
    Object.keys(card).every((name) => Object.hasOwn(fields, name)) &&
    Object.entries(fields).every(([name, { accepts }]) => accepts(card[name], received))
  )
}

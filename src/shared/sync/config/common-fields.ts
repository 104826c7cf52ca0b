/*
 * Pairs three steps for the settings that music and text cards share: judging a received value,
 * reading it from the host's card, and turning it into a patch for the follower's card. Places
 * stand in for identifiers on the way, so reading asks the host's show for a place and taking
 * looks it up among the follower's own categories. Absent values mostly travel as null and become
 * undefined again on arrival.
 */
import { isCell } from '../../show/cells/cells'
import type { AudioTrack } from '../../show/records'
import { MAX_SYNC_CARDS } from '../content'
import type { SyncFields } from './fields'
import type { SyncCardBase } from './records'
import {
  colorToken,
  count,
  finiteOr,
  hexColor,
  LATEST_MOMENT,
  number,
  orMissing,
  orNull,
  text,
  whole,
} from './rules'

type CommonCard = Pick<
  AudioTrack,
  'id' | 'importedAt' | 'categoryId' | 'title' | 'color' | 'cardColor' | 'note' | 'slot' | 'allSlot'
>

/** What music and text cards have alike. */
export const COMMON_FIELDS: SyncFields<SyncCardBase, CommonCard> = {
  order: {
    // A place in the list as received: with three cards, 0 to 2. That no two cards share one is
    // checked in `validConfig`.
    accepts: (value, { config }): value is number => whole(0, config.tracks.length - 1)(value),
    read: ({ id }, host) => host.orderOf(id),
    // The order is the card's position in the list, not a property of it, so it adds nothing to
    // the patch.
    take: () => ({}),
  },
  importedAt: {
    accepts: orNull(number(0, LATEST_MOMENT)),
    read: ({ importedAt }) => finiteOr(importedAt, null),
    take: (value) => ({ importedAt: value ?? undefined }),
  },
  category: {
    // -1 is allowed only beside `showData`: with three categories the range is then -1 to 2,
    // otherwise 0 to 2.
    accepts: (value, { config: { categories, showData } }): value is number =>
      whole(showData ? -1 : 0, categories.length - 1)(value),
    read: ({ categoryId }, host) => host.categoryAt(categoryId),
    // -1 finds no category and gives the empty identifier.
    take: (value, _own, { categories }) => ({ categoryId: categories[value]?.id ?? '' }),
  },
  title: {
    accepts: text(),
    read: ({ title }) => title || '',
    take: (title) => ({ title }),
  },
  color: {
    accepts: colorToken,
    read: ({ color }) => color || 'teal',
    take: (color) => ({ color }),
  },
  cardColor: {
    accepts: orNull(hexColor),
    read: ({ cardColor }) => cardColor ?? null,
    take: (value) => ({ cardColor: value ?? undefined }),
  },
  note: {
    accepts: orNull(text(65_536)),
    read: ({ note }) => note ?? null,
    take: (value) => ({ note: value ?? undefined }),
  },
  slot: {
    accepts: orNull(count),
    read: ({ slot }) => finiteOr(slot, null),
    take: (value) => ({ slot: value ?? undefined }),
  },
  allSlot: {
    accepts: orMissing(whole(0, MAX_SYNC_CARDS)),
    // Undefined makes `readFields` leave the field out, which `orMissing` accepts.
    read: ({ allSlot }) => (isCell(allSlot) ? allSlot : undefined),
    take: (allSlot) => ({ allSlot }),
  },
}

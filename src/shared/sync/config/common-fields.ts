import { isCell } from '../../show/cells/cells'
import type { Track } from '../../show/records'
import { MAX_SYNC_CARDS } from '../content'
import type { SyncFields } from './fields'
import type { SyncAudioCard, SyncTextCard } from './records'
import { colorToken, count, hexColor, LATEST_MOMENT, number, orNull, text, whole } from './rules'

type Common = Omit<Pick<SyncAudioCard, keyof SyncAudioCard & keyof SyncTextCard>, 'kind'>

/** What music and text cards have alike. */
export const COMMON_FIELDS: SyncFields<Common, Track> = {
  order: {
    accepts: (value, { config }) => whole(0, config.tracks.length - 1)(value, undefined as never),
    read: ({ id }, host) => host.orderOf(id),
    take: () => ({}),
  },
  importedAt: {
    accepts: orNull(number(0, LATEST_MOMENT)),
    read: ({ importedAt }) => (Number.isFinite(importedAt) ? importedAt! : null),
    take: (value) => ({ importedAt: value ?? undefined }),
  },
  category: {
    accepts: (value, { config: { categories, showData } }) =>
      Number.isSafeInteger(value) &&
      (value as number) >= (showData ? -1 : 0) &&
      (value as number) < categories.length,
    read: ({ categoryId }, host) => host.categoryAt(categoryId),
    take: (value, _own, { categories }) => ({ categoryId: categories[value!]?.id ?? '' }),
  },
  title: {
    accepts: text(),
    read: ({ title }) => title || '',
    take: (title) => ({ title: title! }),
  },
  color: {
    accepts: colorToken,
    read: ({ color }) => color || 'teal',
    take: (color) => ({ color: color! }),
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
    read: ({ slot }) => (Number.isFinite(slot) ? slot! : null),
    take: (value) => ({ slot: value ?? undefined }),
  },
  allSlot: {
    accepts: whole(0, MAX_SYNC_CARDS),
    optional: true,
    read: ({ allSlot }) => (isCell(allSlot) ? allSlot : undefined),
    take: (allSlot) => ({ allSlot }),
  },
}

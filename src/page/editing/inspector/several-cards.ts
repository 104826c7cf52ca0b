import type { AudioTrack } from '#shared/show/records'

/** On for all cards, for none, or for some of them. */
export type Check = boolean | 'mixed'

export function checkOf<Card>(cards: readonly Card[], holds: (card: Card) => boolean): Check {
  const count = cards.filter(holds).length
  return count === 0 ? false : count === cards.length || 'mixed'
}

function differ<Card>(cards: readonly Card[], read: (card: Card) => unknown): boolean {
  return new Set(cards.map(read)).size > 1
}

/** Cards of older versions have a channel mode without the switch. */
function isChannelCopyEnabled({ channelCopyEnabled, channelMode = 'original' }: AudioTrack): boolean {
  return channelCopyEnabled === true || channelMode !== 'original'
}

/** How far the selected music cards agree. Sliders show the primary card and say when others differ. */
export function agreementOf(music: readonly AudioTrack[]) {
  return {
    loop: checkOf(music, (card) => card.loop),
    solo: checkOf(music, (card) => card.solo),
    channelCopy: checkOf(music, isChannelCopyEnabled),
    mixed: {
      fadeIn: differ(music, (card) => card.fadeIn),
      fadeOut: differ(music, (card) => card.fadeOut),
      volumeRatio: differ(music, (card) => card.volumeRatio ?? 100),
      cardColor: differ(music, (card) => card.cardColor),
      tagColor: differ(music, (card) => card.tagColor),
    },
  }
}

import { cueLabel } from '#shared/show/cards'
import { decksOf, heard, type Rule, soundingOf } from './rule'

/** Nobody hears in less that another song has begun. */
const SAME_STEP_MS = 200

/** Whoever wants something is answered, and everybody reads what is so. */
export const ANSWERS: readonly Rule[] = [
  {
    name: 'a key without an answer',
    passes: 600,
    watch:
      ({ player, wishes }) =>
      () => {
        const { infoNotice, errorNotice } = player.store.get()
        if (infoNotice || errorNotice) wishes.isWaiting = false
        return wishes.isWaiting
      },
  },
  {
    name: 'another card follows than was told',
    passes: 0,
    watch({ player, wishes }, { clock }) {
      let told = ''
      let wrong = ''
      let endedAt = Number.NEGATIVE_INFINITY
      player.moments.on('ended', ({ id }) => {
        if (id === player.store.get().playingId) endedAt = clock.now()
      })
      player.moments.on('command', ({ kind, by, cards }) => {
        const isNext = kind === 'start' && by === 'sequence' && clock.now() - endedAt < 50
        const card = player.library.track(cards[0]?.id ?? '')
        if (isNext && card && clock.now() - wishes.actedAt > 300 && cueLabel(card) !== told)
          wrong = `${card.id}, not "${told}"`
      })
      return () => {
        told = player.derived.comingCard().title
        return wrong
      }
    },
  },
  {
    name: 'silence, though another card was to follow by itself',
    passes: 700,
    watch(seat, { clock }) {
      const { player, wishes } = seat
      let follows: string | undefined
      let missing: string | undefined
      player.moments.on('ended', () => {
        if (clock.now() - wishes.actedAt > 300) missing = follows
      })
      return () => {
        const { playingId, stopAfterPlayingIds } = player.store.get()
        const isHeard = decksOf(seat).some(({ bus }) => bus === 'main')
        if (isHeard || wishes.actedAt > clock.now() - 300) missing = undefined
        const goesOn = playingId && !stopAfterPlayingIds.includes(playingId) && !player.following.on.get()
        follows = goesOn ? player.ops.cardAfterEnd(playingId)?.id : undefined
        return missing
      }
    },
  },
  {
    name: 'a song that is skipped',
    passes: 0,
    watch({ player: { moments, library, ops }, wishes }, { clock }) {
      let ended = ''
      /** What "next" would have brought at the last look. */
      let told: string | undefined
      let stepped: { readonly ids: readonly unknown[]; readonly at: number } | null = null
      let skipped = ''
      moments.on('ended', ({ id }) => {
        ended = id
      })
      moments.on('command', ({ kind, by, cards: [meant] }) => {
        // The key was on its way when the song ended, and has what it wanted.
        const id = meant?.id
        const isSameStep = stepped && clock.now() - stepped.at < SAME_STEP_MS
        const cards = library.projectOf(ended)?.tracks.map((card) => card.id) ?? []
        const at = cards.indexOf(ended)
        const wanted = [cards[at - 1], ended, cards[at + 1], ...(stepped?.ids ?? [])]
        if (kind === 'navigate' && by === 'operator' && isSameStep && !wanted.includes(id))
          skipped = `${stepped?.ids[0]} on the way to ${id}`
        stepped = kind === 'start' && by === 'sequence' ? { ids: [id, told], at: clock.now() } : null
      })
      return () => {
        told = ops.navigationDecision(1).track?.id
        // Whoever has done something else since has seen the step.
        if (stepped && wishes.actedAt > stepped.at) stepped = null
        return skipped
      }
    },
  },
  {
    name: 'a transport that names nothing while music plays',
    passes: 500,
    watch: (seat) => () => {
      const { track, stoppedPreview } = seat.player.derived.transport()
      return soundingOf(seat).some(({ bus }) => bus === 'main') && (!track || stoppedPreview)
    },
  },
  {
    name: 'a transport that plays in silence',
    passes: 500,
    watch: (seat) => () => decksOf(seat).length === 0 && seat.player.derived.transport().playing,
  },
  {
    name: 'phones see silence',
    passes: 1000,
    watch: (seat) => () =>
      soundingOf(seat).some(({ bus }) => bus === 'main') &&
      !seat.player.store.get().playingId &&
      seat.shown()?.isPlaying === false,
  },
  {
    name: 'phones see music',
    passes: 1000,
    watch: (seat) => () => heard(seat).size === 0 && decksOf(seat).length === 0 && seat.shown()?.isPlaying,
  },
]

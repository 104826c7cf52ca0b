import type { ScheduleRule } from '#shared/schedule/records'
import { isAudioTrack } from '#shared/show/records'
import { testCard } from '../../src/page/testing/player'
import type { Chance } from './chance'
import { NEW_SONGS } from './computer'
import type { Room } from './room'
import type { Seat } from './seat'
import { idOf, secondsOf } from './songs'

/** One thing that somebody does, or that happens. */
export type Hand = (seat: Seat, chance: Chance, room: Room) => unknown

const cardsOf = ({ player }: Seat) => (player.library.activeProject()?.tracks ?? []).filter(isAudioTrack)
const someCard = (seat: Seat, { pick }: Chance) => pick(cardsOf(seat))
const someCards = (seat: Seat, { is }: Chance) => cardsOf(seat).flatMap(({ id }) => (is(0.4) ? [id] : []))
const asks =
  (key: string): Hand =>
  (seat) =>
    seat.asks(() => seat.player.press(key))

/** The operator in front of the window. */
const operator: Record<string, Hand> = {
  Enter: asks('Enter'),
  Space: asks('Space'),
  'Page Down': asks('PageDown'),
  'Page Up': asks('PageUp'),
  Escape: (seat) => {
    const { escapeFadeOut, escapeFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(escapeFadeOut ? escapeFadeOutSeconds : 0, () => seat.player.press('Escape'))
  },
  'stop button': (seat) => {
    const { stopButtonFadeOut, stopButtonFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(stopButtonFadeOut ? stopButtonFadeOutSeconds : 0, seat.player.ops.requestStopAll)
  },
  'double click': (seat, chance) => seat.asks(() => seat.player.ops.handlePlayTrack(someCard(seat, chance))),
  select: ({ player }, { pick }) => player.ops.selectTrack(pick(player.library.activeProject()!.tracks)),
  'select several': (seat, chance) => seat.player.ops.selectManyTracks(someCards(seat, chance)),
  seek: ({ player }, { pick, next }) => player.ops.seekTo(pick([0, next(), 0.97, 1])),
  'open a category': ({ player }, { pick }) => player.ops.chooseCategory(pick([null, 'songs', 'room'])),
}

const phone: Record<string, Hand> = {
  'phone plays': (seat, chance) => {
    seat.mayStart()
    seat.tap({ type: 'play', trackId: someCard(seat, chance).id })
  },
  'phone goes on': (seat, { pick }) => {
    seat.mayStart()
    seat.tap({ type: 'next' }, pick([0, 300, 900]))
  },
  'phone selects': (seat, chance) => seat.tap({ type: 'select', trackId: someCard(seat, chance).id }),
  'phone pauses': (seat) => seat.tap({ type: 'pause' }),
  'phone stops': (seat) => {
    const { stopButtonFadeOut, stopButtonFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(stopButtonFadeOut ? stopButtonFadeOutSeconds : 0, () => seat.tap({ type: 'stop' }))
  },
}

/** Whoever prepares the show while it runs. */
const editor: Record<string, Hand> = {
  'switch the sequence': ({ player }, { is }) => player.ops.setSequentialPlay(is(0.5)),
  'edit a card': (seat, chance) => {
    const { id } = someCard(seat, chance)
    const { pick, is, from } = chance
    const changes = [
      { loop: is(0.5) },
      { solo: is(0.5) },
      { fadeIn: from(0, 3) },
      { fadeOut: from(0, 3) },
      { playbackRate: pick([0.5, 1, 2]) },
      { preservePitch: is(0.5) },
      { volumeRatio: pick([50, 100]) },
    ]
    seat.player.ops.updateTracksById([id], pick(changes))
  },
  'delete a card': async (seat, chance) => {
    if (cardsOf(seat).length < 4) return
    seat.player.ops.requestDeleteTracks([someCard(seat, chance).id])
    await seat.player.ops.submitDialog()
  },
  'copy a card': (seat, chance) => {
    seat.player.ops.selectTrack(someCard(seat, chance))
    seat.player.ops.duplicateSelectedTracks()
  },
  'move a card': (seat, chance) => {
    const [moved, target] = [someCard(seat, chance), someCard(seat, chance)]
    if (moved !== target) seat.player.ops.reorderOrCopyTracks([moved.id], target.id, 'before', false)
  },
  'drag a cue point': (seat, chance) => {
    const { id, duration } = someCard(seat, chance)
    const { pick, next } = chance
    seat.player.ops.updateStageCueRange(id, pick(['in', 'out']), next() * duration)
  },
  'end after this card': (seat, chance) =>
    seat.player.ops.changeStopAfterPlaying([someCard(seat, chance).id], chance.is(0.7)),
  'send a card to the ears': (seat, chance) =>
    seat.player.ops.changeTrackMonitorOutput([someCard(seat, chance).id], chance.is(0.6)),
  'switch the ears': ({ player }, { is }) =>
    player.ops.changeMonitorSettings({ enabled: is(0.7), deviceId: 'ears' }),
  'sort the cards': ({ player }, { pick }) =>
    player.ops.setTrackSortMode(pick(['manual', 'name-desc', 'duration-asc'])),
  search: ({ player }, { pick }) => player.ops.setSearch(pick(['', '', 'a', 'x'])),
  'lock the show': ({ player }, { from }, { clock }) => {
    const turn = (locked: boolean) => player.store.get().showLocked !== locked && player.ops.toggleShowLock()
    clock.timer(from(1000, 5000), () => turn(false))
    return turn(true)
  },
  'import a song': (seat, { pick }) => {
    const { player, files } = seat
    const song = pick(NEW_SONGS)
    const show = player.library.activeProject()!
    if (player.guards.edits() || player.library.track(song)) return
    files.held.add(idOf(song))
    const duration = secondsOf(song)
    const file = {
      mediaId: idOf(song),
      src: `/media/${idOf(song)}`,
      duration,
      cueOut: duration,
      volumeRatio: 100,
    }
    const free = Math.max(...show.tracks.map(({ slot = 0 }) => slot)) + 1
    const card = testCard({ name: song, categoryId: 'songs', ...file }, free)
    player.ops.replaceProject(show, { ...show, tracks: [...show.tracks, card] })
  },
  'open a show': ({ player }, { pick }) => player.ops.chooseProject(pick(['show', 'other'])),
  plan: (seat, { pick, from }) => {
    const { player } = seat
    const due = new Date(player.env.wallClock() + from(1500, 9000))
    const isCard = pick([true, false])
    const rule: ScheduleRule = {
      ...{
        id: `plan-${player.env.now()}`,
        title: '',
        enabled: true,
        weekdays: [],
        date: '',
        repeat: 'daily',
      },
      time: due.toTimeString().slice(0, 8),
      projectId: player.store.get().activeProjectId,
      trackId: isCard ? someCard(seat, { pick } as Chance).id : '',
      categoryId: isCard ? '' : 'songs',
      mode: isCard ? 'single' : pick(['sequence', 'loop']),
      priority: pick([3, 5]),
      conflict: pick(['replace', 'skip']),
    }
    player.schedule.change({ enabled: true, rules: [rule] })
  },
}

/** What is learned on the MIDI controller. */
export const PADS = ['play', 'toggle', 'next', 'stop'] as const

const pad =
  (action: (typeof PADS)[number]): Hand =>
  ({ player }) => {
    for (const velocity of [100, 0]) player.midi.send('desk', 0x90, 60 + PADS.indexOf(action), velocity)
  }

/** Other machines beside the stage. */
const desk: Record<string, Hand> = {
  'pad: play': (seat, ...given) => seat.asks(() => pad('play')(seat, ...given)),
  'pad: next': (seat, ...given) => seat.asks(() => pad('next')(seat, ...given)),
  'pad: stop': (seat, ...given) => seat.stops(0, () => pad('stop')(seat, ...given)),
  'output gone for a moment': ({ player: { audio } }, { from }, { clock }) => {
    if (!audio.devices.some(({ deviceId }) => deviceId === 'hall')) return
    audio.unplug('hall')
    clock.timer(from(500, 6000), () => audio.plug({ deviceId: 'hall' }))
  },
  'a decoder runs dry': ({ player: { audio } }, { pick, from }, { clock }) => {
    const media = pick(audio.media.filter(({ sounds, src }) => sounds && src))
    media?.stall(true)
    clock.timer(from(50, 1500), () => media?.stall(false))
  },
  'a file fails': ({ player: { audio } }, { pick }) =>
    pick(audio.media.filter(({ sounds, src }) => sounds && src))?.fail(3),
  'the system interrupts the sound': ({ player: { audio } }, { pick, from }, { clock }) => {
    const context = pick(audio.contexts.filter(({ state }) => state === 'running'))
    context?.become('interrupted')
    clock.timer(from(50, 2000), () => context?.become('running'))
  },
  'hide the window': ({ player: { env } }, { from }, { clock }) => {
    env.show(false)
    clock.timer(from(500, 9000), () => env.show(true))
  },
  'follow timecode': (seat, { pick }) => {
    const fit = cardsOf(seat).filter(({ loop, playbackRate = 1 }) => !loop && playbackRate === 1)
    if (fit.length > 0) seat.player.ops.selectTrack(pick(fit))
    return seat.player.timecode.chase.arm()
  },
  'leave timecode': ({ player }) => player.timecode.chase.disarm(),
  'timecode runs': (seat, { from, is }, { tape }) => {
    if (seat.player.timecode.chase.state.get() !== 'off') seat.mayStart()
    const hole = is(0.4) ? { from: 2, until: 2 + from(0.2, 4) } : undefined
    tape.roll(from(-1, 6), from(1, 12), hole)
  },
}

/** What only computers do that play together. */
const together: Record<string, Hand> = {
  plan: editor.plan!,
  follow: (_, __, room) => room.follow(),
  'leave the host': ({ player }, { is }) => is(0.3) && player.sync.stop(),
  'accept the show': ({ player }) => player.sync.acceptContent(),
  'cable out': ({ address }, { from }, { cables, clock }) => {
    if (cables.isOut(address)) return
    cables.pull(address)
    clock.timer(from(300, 12_000), () => cables.plug(address))
  },
}

export const HOST_HANDS = { ...operator, ...phone, ...editor, ...desk }
export const FOLLOWER_HANDS = { ...operator, ...phone, ...together }

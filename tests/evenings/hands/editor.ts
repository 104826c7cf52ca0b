import { testCard } from '../../../src/page/testing/player'
import { NEW_SONGS } from '../computer'
import { idOf, secondsOf } from '../songs'
import { cardsOf, type Hands, someCard } from './hand'

/** Whoever prepares the show while it runs. */
export const EDITOR: Hands = {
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
}

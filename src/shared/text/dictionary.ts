/*
 * Joins the translations, one JSON file for each subject, into a single map when the module loads.
 * The imports only bring the files in; `subjects` decides which of them count and in what order,
 * and `english` lays their pairs down one after another. A new subject therefore needs both an
 * import and a place in the list.
 */
import audio from './english/audio.json'
import checks from './english/checks.json'
import common from './english/common.json'
import control from './english/control.json'
import controls from './english/controls.json'
import diagnostics from './english/diagnostics.json'
import editing from './english/editing.json'
import effects from './english/effects.json'
import guide from './english/guide.json'
import host from './english/host.json'
import keyboard from './english/keyboard.json'
import lan from './english/lan.json'
import library from './english/library.json'
import lyrics from './english/lyrics.json'
import media from './english/media.json'
import packages from './english/packages.json'
import phone from './english/phone.json'
import player from './english/player.json'
import preferences from './english/preferences.json'
import recording from './english/recording.json'
import remote from './english/remote.json'
import schedule from './english/schedule.json'
import settings from './english/settings.json'
import shell from './english/shell.json'
import show from './english/show.json'
import songs from './english/songs.json'
import stage from './english/stage.json'
import storage from './english/storage.json'
import sync from './english/sync.json'
import system from './english/system.json'
import timecode from './english/timecode.json'
import transport from './english/transport.json'
import windows from './english/windows.json'

/**
 * The order matters. Were a source text to stand in two files, the map would keep the later
 * translation, which is why the dictionary's test forbids repeats. `common` comes first, so a more
 * special subject prevails over it where two sources share their English.
 */
const subjects: Record<string, string>[] = [
  common,
  audio,
  checks,
  control,
  controls,
  diagnostics,
  editing,
  effects,
  guide,
  host,
  keyboard,
  lan,
  library,
  lyrics,
  media,
  packages,
  phone,
  player,
  preferences,
  recording,
  remote,
  schedule,
  settings,
  shell,
  show,
  songs,
  stage,
  storage,
  sync,
  system,
  timecode,
  transport,
  windows,
]

/** Chinese source text to English. Of two sources with the same English, the later one wins on the way back. */
export const english: ReadonlyMap<string, string> = new Map(
  subjects.flatMap((pairs) => Object.entries(pairs)),
)

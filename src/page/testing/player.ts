import type { DesktopBridge } from '#shared/bridge/table'
import { ACTIONS } from '#shared/keyboard/shortcuts'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { AudioTrack, PersistedState, Project } from '#shared/show/records'
import { makePersistedState } from '#shared/show/saved/saved-form'
import { makeCategory } from '#shared/show/shows'
import { song } from '#shared/testing/cards'
import type { AudioEngine } from '../audio/engine'
import { COMMAND_FOR_SHORTCUT } from '../keyboard/commands'
import { createProgram, type Program } from '../program'
import { createTestAudio, type TestAudio } from './audio-host'
import type { ManualClock } from './clock'
import { createTestEnv, type TestEnv } from './env'
import type { TestMedia } from './media'
import { createTestMidi, type TestMidi } from './midi'

/** A card of a test: its name is also its identifier and its file. */
export type TestCard = { name: string } & Partial<Omit<AudioTrack, 'id' | 'title'>>

export interface TestPlayer extends Program {
  /** With its decks, which only tests see from outside. */
  readonly engine: AudioEngine
  readonly env: TestEnv
  readonly audio: TestAudio
  readonly midi: TestMidi
  /** Moves the clock, in seconds. */
  advance(seconds: number): Promise<void>
  /** A key, as the operator presses it. */
  press(key: string): Promise<void>
  select(...names: string[]): void
  /** A double click on the card. */
  open(name: string): Promise<void>
  /** The decoder that plays the card's file. */
  media(name: string): TestMedia
  card(name: string): AudioTrack
  /** What comes out of an output: how loud each card is, 0 to 1. */
  heard(deviceId?: string): Record<string, number>
}

const fileOf = (name: string) => `https://show.test/${name}.wav`

export function testCard({ name, ...fields }: TestCard, at: number): AudioTrack {
  return song(name, {
    duration: 180,
    src: fileOf(name),
    slot: at,
    importedAt: at,
    waveform: new Array(512).fill(0.5),
    ...fields,
  })
}

export function testShow(cards: readonly TestCard[], fields: Partial<Project> = {}): Project {
  const category = { ...makeCategory('Show'), id: 'category' }
  const tracks = cards.map((card, at) => testCard({ categoryId: category.id, ...card }, at))
  return { id: 'show', name: 'Show', categories: [category], tracks, ...fields }
}

export function testLibrary(
  projects: readonly Project[],
  fields: Partial<PersistedState> = {},
): PersistedState {
  return {
    ...makePersistedState(projects, {
      activeProjectId: projects[0]!.id,
      activeCategoryId: null,
      selectedId: null,
      volume: 100,
      outputDeviceId: 'default',
      uiScale: 100,
    }),
    ...fields,
  }
}

interface Options {
  cards?: readonly TestCard[]
  library?: PersistedState
  preferences?: Partial<UiPreferences>
  desktop?: DesktopBridge
  /** Outputs beside the computer's own. */
  devices?: readonly string[]
  /** What an earlier run of the page has stored. */
  stored?: ReadonlyMap<string, string>
  /** The seconds of files that the library doesn't name, by their addresses. */
  files?: ReadonlyMap<string, number>
  /** Of several programs that live at the same time. */
  clock?: ManualClock
}

/** The real program on devices and a clock that the test moves, with its library restored and checked. */
export async function go(options: Options = {}): Promise<TestPlayer> {
  const env = createTestEnv(options.preferences, options.clock)
  const audio = createTestAudio(env.clock)
  const library = options.library ?? (options.cards && testLibrary([testShow(options.cards)]))
  if (library) env.storage.set('ombrix-state-v1', JSON.stringify(library))
  for (const [key, value] of options.stored ?? []) env.storage.set(key, value)
  for (const track of library?.projects.flatMap((project) => project.tracks) ?? []) {
    if (track.src) audio.files.set(track.src, { seconds: track.duration })
  }
  for (const [address, seconds] of options.files ?? []) audio.files.set(address, { seconds })
  for (const deviceId of options.devices ?? []) audio.plug({ deviceId })
  const midi = createTestMidi()
  midi.now = env.now
  const player = createProgram({ audio, midi: midi.host, env, desktop: options.desktop })
  await env.advance(1)

  const card = (name: string) => {
    const track = player.store
      .get()
      .projects.flatMap((project) => project.tracks)
      .find((one) => one.id === name)
    if (!track) throw new Error(`no card ${name}`)
    return track as AudioTrack
  }
  return {
    ...player,
    engine: player.engine as AudioEngine,
    env,
    audio,
    midi,
    card,
    advance: env.advance,
    async press(key) {
      const { shortcuts } = player.store.get()
      const action = ACTIONS.find((one) => shortcuts[one] === key)
      const run = action
        ? player.commands[COMMAND_FOR_SHORTCUT[action]]
        : player.commands.quickPlayForKey(key)
      run?.()
      await env.advance(0)
    },
    select(...names) {
      if (names.length === 1) player.ops.selectTrack(card(names[0]!))
      else player.ops.selectManyTracks(names)
    },
    async open(name) {
      player.ops.handlePlayTrack(card(name))
      await env.advance(0.05)
    },
    media: (name) => audio.playerOf(card(name).src!)!,
    heard(deviceId) {
      const levels = Object.entries(audio.heard(deviceId)).filter(([, level]) => level > 0.001)
      return Object.fromEntries(
        levels.map(([src, level]) => [src.match(/([^/]+)\.wav$/)?.[1] ?? src, Math.round(level * 100) / 100]),
      )
    },
  }
}

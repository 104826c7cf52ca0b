import type { AudioTrack, Category, Project, TextTrack, Track } from '../show/records'

/** A music card that is ready to play. */
export function song(id: string, patch: Partial<AudioTrack> = {}): AudioTrack {
  return {
    id,
    title: id,
    fileName: `${id}.mp3`,
    format: 'MP3',
    categoryId: '',
    color: 'teal',
    duration: 60,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    loop: false,
    solo: true,
    status: 'ready',
    src: `/media/${id}`,
    ...patch,
  }
}

/** A text card as the normaliser leaves it, but for the patch. */
export function note(id: string, patch: Partial<TextTrack> = {}): TextTrack {
  return {
    id,
    kind: 'note',
    title: '提示卡',
    fileName: '',
    format: '',
    categoryId: '',
    color: 'green',
    duration: 0,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    loop: false,
    solo: false,
    status: 'ready',
    noteText: '',
    noteRuns: [],
    noteContentVersion: 1,
    ...patch,
  } as TextTrack
}

export function category(id: string, patch: Partial<Category> = {}): Category {
  return { id, name: id, color: '#11a99a', ...patch }
}

/** A show whose categories are those that its cards name, unless given. */
export function show(tracks: readonly Track[], patch: Partial<Project> = {}): Project {
  const ids = new Set(tracks.map(({ categoryId }) => categoryId).filter((id) => id !== ''))
  return { id: 'show', name: 'Show', categories: [...ids].map((id) => category(id)), tracks, ...patch }
}

/** Freezes all the way down, so that a change in place fails the test at once. */
export function frozen<T>(value: T): T {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value)
    for (const part of Object.values(value)) frozen(part)
  }
  return value
}

import type { AudioTrack } from '#shared/show/records'

/** A music card of 10 s that is ready to play; its file lies under its identifier. */
export function testCard(id: string, patch: Partial<AudioTrack> = {}): AudioTrack & { src: string } {
  return {
    id,
    title: id,
    fileName: `${id}.wav`,
    format: 'WAV',
    categoryId: '',
    color: '',
    duration: 10,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    loop: false,
    solo: false,
    status: 'ready',
    ...patch,
    src: patch.src ?? `/media/${id}`,
  }
}

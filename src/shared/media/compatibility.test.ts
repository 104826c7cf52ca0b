import { expect, test } from 'vitest'
import { type MediaLink, preservePlayableOriginal } from './compatibility'

const [A, B, C] = ['a', 'b', 'c'].map((letter) => letter.repeat(64)) as [string, string, string]
const proof = (originalMediaId: string, mediaId: string) =>
  ({ version: 1, originalMediaId, mediaId }) as const

test('a card that gets a copy keeps its own file, and a proof only where nothing else changed the sound', () => {
  const plain: MediaLink = { mediaId: A, src: '/a' }
  const onCopy: MediaLink = { mediaId: B, src: '/b', originalMediaId: A, originalSrc: '/a' }
  const cases: [string, MediaLink, string, string, object | undefined][] = [
    ['own file', plain, A, '/a', proof(A, C)],
    ['another copy', { ...onCopy, compatibilityPlayback: proof(A, B) }, A, '/a', proof(A, C)],
    ['a copy without proof', onCopy, A, '/a', undefined],
    ['a proof of another file', { ...onCopy, compatibilityPlayback: proof(C, B) }, A, '/a', undefined],
    ['pitched', { ...plain, pitchSemitones: 3 }, A, '/a', undefined],
    ['rendered loudness', { ...plain, loudnessTargetLufs: -16 }, A, '/a', undefined],
    ['measured loudness', { ...plain, loudnessTargetLufs: -16, loudnessGainDb: 1 }, A, '/a', proof(A, C)],
  ]
  for (const [name, card, originalMediaId, originalSrc, compatibilityPlayback] of cases) {
    const playable = { src: '/c', duration: 1, mediaId: C }
    expect(preservePlayableOriginal(card, playable), name).toStrictEqual({
      ...playable,
      originalMediaId,
      originalSrc,
      compatibilityPlayback,
    })
  }
  for (const playable of [
    { src: '/a', duration: 1 },
    { src: '/a', duration: 1, mediaId: A },
  ]) {
    expect(preservePlayableOriginal(plain, playable)).toBe(playable)
  }
})

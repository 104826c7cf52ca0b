import { isAudioTrack, type Track } from '../show/records'
import { fileNameOf } from './clean'
import { normalizeLyrics } from './document'
import type { LyricsDocument } from './records'

const EXTENSION = /\.(?:lrc|mp3|flac|wav|m4a|aac|aif|aiff|ogg|opus|wma)$/
const TRACK_NUMBER = /^\d{1,3}[\s._、-]+/
const SEPARATORS = /[\s\-\u2010\u2011–—_.,，。·]+/g

/** What is left of a name when folder, ending, track number and separators don't count. */
function matchKey(text: string): string {
  return fileNameOf(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(EXTENSION, '')
    .replace(TRACK_NUMBER, '')
    .replace(SEPARATORS, '')
    .trim()
}

const BRACKETED = /[([]([^\])]+)[)\]]/g
const VERSION_WORD =
  /\b(?:live|instrumental|karaoke|remix|cover|edit|cut)\b|现场|伴奏|纯音乐|翻唱|剪辑|加速|降调|升调|重制/g

/** Which recording of a song a name stands for; empty for the plain one. */
export function versionKey(text: string): string {
  const name = text.normalize('NFKC').toLowerCase()
  const marks = new Set([
    ...Array.from(name.matchAll(BRACKETED), ([, inside]) => matchKey(inside!)),
    ...Array.from(name.matchAll(VERSION_WORD), ([word]) => word),
  ])
  marks.delete('')
  return [...marks].sort().join('|')
}

/** Names of the same recording of the same song have a key in common. */
function keysOf(version: string, names: readonly string[]): string[] {
  const keys = new Set(names.map(matchKey))
  keys.delete('')
  return Array.from(keys, (key) => `${version}\n${key}`)
}

const documentKeys = new WeakMap<LyricsDocument, readonly string[]>()

function keysOfDocument(document: LyricsDocument): readonly string[] {
  let keys = documentKeys.get(document)
  if (!keys) {
    const { fileName, title = '', artist = '' } = document
    const both = title && artist ? [`${artist}-${title}`, `${title}-${artist}`] : []
    keys = keysOf(versionKey(fileName || title), [fileName, title, ...both])
    documentKeys.set(document, keys)
  }
  return keys
}

/** The places of a library's documents under each of their keys. */
type Index = ReadonlyMap<string, readonly number[]>

const indexes = new WeakMap<readonly LyricsDocument[], Index>()

function indexOf(documents: readonly LyricsDocument[]): Index {
  let index = indexes.get(documents)
  if (!index) {
    const places = new Map<string, number[]>()
    for (const [place, given] of documents.entries()) {
      const document = normalizeLyrics(given)
      for (const key of document ? keysOfDocument(document) : []) {
        const known = places.get(key)
        if (known) known.push(place)
        else places.set(key, [place])
      }
    }
    index = places
    indexes.set(documents, index)
  }
  return index
}

export type LyricsMatch =
  | {
      readonly status: 'bound' | 'matched'
      readonly lyric: LyricsDocument
      readonly candidates: readonly [string]
    }
  | { readonly status: 'ambiguous' | 'none'; readonly lyric?: never; readonly candidates: readonly string[] }

const NONE: LyricsMatch = { status: 'none', candidates: [] }

/** Which document of the library is this card's, by the names of both. A list must not change once it was asked. */
export function matchLyrics(card: Track | undefined, documents: readonly LyricsDocument[]): LyricsMatch {
  const own = normalizeLyrics(card?.lyrics)
  if (own) return { status: 'bound', lyric: own, candidates: [own.id] }
  if (!card || !isAudioTrack(card)) return NONE

  const index = indexOf(documents)
  const keys = keysOf(versionKey(card.fileName || card.title), [card.fileName, card.title])
  const places = new Set(keys.flatMap((key) => index.get(key) ?? []))
  const found = new Map<string, LyricsDocument>()
  for (const place of [...places].sort((a, b) => a - b)) {
    const document = normalizeLyrics(documents[place])
    if (document && !found.has(document.id)) found.set(document.id, document)
  }
  const [first, second] = found.values()
  if (!first) return NONE
  if (second) return { status: 'ambiguous', candidates: [...found.keys()] }
  return { status: 'matched', lyric: first, candidates: [first.id] }
}

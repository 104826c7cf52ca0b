import { isRecord, patched } from '../../values'
import {
  type AudioTrack,
  isAudioTrack,
  MAX_MARKER_LINKS,
  MAX_PROJECT_MARKER_LINKS,
  MAX_WAVEFORM_MARKERS,
  type Project,
  type Track,
  type WaveformMarkerLink,
} from '../records'
import { isPositive, isTimeWithin, roundMarkerTime } from './markers'

export type MarkerLinkCheck = { readonly ok: true } | { readonly ok: false; readonly error: string }

const MAX_ID = 512

export function isLinkTarget(id: unknown): id is string {
  return typeof id === 'string' && id.length > 0 && id.length <= MAX_ID
}

const byTime = (a: WaveformMarkerLink, b: WaveformMarkerLink) => a.time - b.time

/** The card's links that sit on one of its markers, sorted by time; the show decides about their targets. */
export function normalizeMarkerLinks(card: Track): WaveformMarkerLink[] {
  const { duration, waveformMarkers: markers, waveformMarkerLinks: rows } = card
  if (!isAudioTrack(card) || !Array.isArray(rows) || !Array.isArray(markers) || !isPositive(duration))
    return []
  const free = new Set<number>()
  for (const time of markers.slice(0, MAX_WAVEFORM_MARKERS)) {
    if (isTimeWithin(time, duration)) free.add(roundMarkerTime(time, duration))
  }
  const links: WaveformMarkerLink[] = []
  for (const row of rows.slice(0, MAX_MARKER_LINKS)) {
    if (!isRecord(row) || !isTimeWithin(row.time, duration) || !isLinkTarget(row.targetId)) continue
    const time = roundMarkerTime(row.time, duration)
    // The first row of a marker takes it.
    if (free.delete(time)) links.push({ time, targetId: row.targetId })
  }
  return links.sort(byTime)
}

function sameLinks(stored: unknown, links: readonly WaveformMarkerLink[]): boolean {
  if (!Array.isArray(stored) || stored.length !== links.length) return false
  return links.every(({ time, targetId }, index) => {
    const row: unknown = stored[index]
    if (!isRecord(row) || Object.keys(row).length !== 2) return false
    return row.time === time && row.targetId === targetId
  })
}

/** The card with these links, or the very card when it has them already. */
function withLinks(card: Track, links: readonly WaveformMarkerLink[]): Track {
  if (links.length === 0) return patched<AudioTrack>(card as AudioTrack, { waveformMarkerLinks: undefined })
  if (sameLinks(card.waveformMarkerLinks, links)) return card
  return patched<AudioTrack>(card as AudioTrack, { waveformMarkerLinks: links })
}

/** The links of a show by the identifier of their source card. */
type LinkGraph = Map<string, WaveformMarkerLink[]>

/** The links whose target is another music card of the show, as many as a show may have. */
function linkGraph(tracks: readonly Track[]): LinkGraph {
  /** Null for an identifier that occurs twice: nobody could tell which card is meant. */
  const cards = new Map<string, Track | null>()
  for (const card of tracks) cards.set(card.id, cards.has(card.id) ? null : card)
  const graph: LinkGraph = new Map()
  let count = 0
  for (const card of tracks) {
    if (card.waveformMarkerLinks === undefined || cards.get(card.id) === null) continue
    const links = normalizeMarkerLinks(card).filter(({ targetId }) => {
      const target = cards.get(targetId)
      if (!target || target === card || !isAudioTrack(target) || count === MAX_PROJECT_MARKER_LINKS)
        return false
      count += 1
      return true
    })
    graph.set(card.id, links)
  }
  return graph
}

/**
 * Drops every link that closes a circle: a card must never start itself again. An imported chain may be of
 * any length, hence a stack in place of recursion.
 */
function breakCircles(graph: LinkGraph): void {
  const state = new Map<string, 'open' | 'done'>()
  for (const root of graph.keys()) {
    if (state.has(root)) continue
    state.set(root, 'open')
    const path = [{ id: root, next: 0 }]
    for (let top = path.at(-1); top; top = path.at(-1)) {
      const links = graph.get(top.id) ?? []
      const targetId = links[top.next]?.targetId
      if (targetId === undefined) {
        state.set(top.id, 'done')
        path.pop()
      } else if (state.get(targetId) === 'open') {
        links.splice(top.next, 1)
      } else {
        top.next += 1
        if (state.has(targetId)) continue
        state.set(targetId, 'open')
        path.push({ id: targetId, next: 0 })
      }
    }
  }
}

/** The show with sound links: between its own music cards, within the limits and without circles. */
export function normalizeProjectMarkerLinks(project: Project): Project {
  if (!isRecord(project) || !Array.isArray(project.tracks)) return project
  if (!project.tracks.some((card) => Object.hasOwn(card, 'waveformMarkerLinks'))) return project
  const graph = linkGraph(project.tracks)
  breakCircles(graph)
  const tracks = project.tracks.map((card) => withLinks(card, graph.get(card.id) ?? []))
  return tracks.some((card, index) => card !== project.tracks[index]) ? { ...project, tracks } : project
}

const find = (project: Project, id: string) => project.tracks.find((card) => card.id === id)

function reaches(project: Project, fromId: string, toId: string): boolean {
  const cards = new Map(project.tracks.map((card) => [card.id, card]))
  const seen = new Set([fromId])
  const waiting = [fromId]
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    if (id === toId) return true
    for (const { targetId } of cards.get(id)?.waveformMarkerLinks ?? []) {
      if (seen.has(targetId)) continue
      seen.add(targetId)
      waiting.push(targetId)
    }
  }
  return false
}

const refused = (error: string): MarkerLinkCheck => ({ ok: false, error })

/** Whether a link may be drawn from a card's marker to another card, with the reason for the operator. */
export function validateMarkerLink(
  project: Project,
  sourceId: string,
  time: number,
  targetId: string,
): MarkerLinkCheck {
  const source = find(project, sourceId)
  const target = find(project, targetId)
  if (!source || !target || !isAudioTrack(source) || !isAudioTrack(target)) {
    return refused('只能连接同一演出内的音乐卡片')
  }
  if (source === target) return refused('标记不能连接到自身')
  const [link] = normalizeMarkerLinks({ ...source, waveformMarkerLinks: [{ time, targetId }] })
  if (!link) return refused('请先在主波形上添加标记')
  const repaired = normalizeProjectMarkerLinks(project)
  if (reaches(repaired, targetId, sourceId)) return refused('此连接会形成循环，请选择其他音乐')
  const links = find(repaired, sourceId)?.waveformMarkerLinks ?? []
  if (links.some((known) => known.time === link.time)) return { ok: true }
  if (links.length >= MAX_MARKER_LINKS) return refused('此曲目的标记连接已达上限')
  const count = repaired.tracks.reduce((sum, card) => sum + (card.waveformMarkerLinks?.length ?? 0), 0)
  return count >= MAX_PROJECT_MARKER_LINKS ? refused('此演出的标记连接已达上限') : { ok: true }
}

/** The show with the link set, in place of one at the same marker; the very show when it may not be drawn. */
export function setMarkerLink(project: Project, sourceId: string, time: number, targetId: string): Project {
  if (!validateMarkerLink(project, sourceId, time, targetId).ok) return project
  const repaired = normalizeProjectMarkerLinks(project)
  const tracks = repaired.tracks.map((card) => {
    if (card.id === sourceId) {
      const link = { time: roundMarkerTime(time, card.duration), targetId }
      const others = (card.waveformMarkerLinks ?? []).filter((known) => known.time !== link.time)
      return withLinks(card, [...others, link].sort(byTime))
    }
    // A solo card would silence the card that starts it.
    return card.id === targetId ? patched<Track>(card, { solo: false }) : card
  })
  return normalizeProjectMarkerLinks({ ...repaired, tracks })
}

export function removeMarkerLink(project: Project, sourceId: string, time: number): Project {
  const source = find(project, sourceId)
  if (!source || !isTimeWithin(time, source.duration)) return project
  const removed = roundMarkerTime(time, source.duration)
  const card = withLinks(
    source,
    normalizeMarkerLinks(source).filter((link) => link.time !== removed),
  )
  if (card === source) return project
  return { ...project, tracks: project.tracks.map((track) => (track === source ? card : track)) }
}

/**
 * Points the links of copied cards to the copies of their targets. Other targets stay only where the copies
 * stay in the show of their sources.
 */
export function remapMarkerLinks(
  tracks: readonly Track[],
  ids: ReadonlyMap<string, string>,
  { retainUnmappedTargets = false }: { readonly retainUnmappedTargets?: boolean } = {},
): Track[] {
  return tracks.map((card) => {
    const links = normalizeMarkerLinks(card).flatMap(({ time, targetId: old }) => {
      const targetId = ids.get(old) ?? (retainUnmappedTargets ? old : undefined)
      return isLinkTarget(targetId) && targetId !== card.id ? [{ time, targetId }] : []
    })
    return withLinks(card, links)
  })
}

import {
  meetsRequirements,
  type SettingsRequirements,
  understoodMeta,
  validRequirements,
} from '#shared/sync/capabilities'
import {
  MAX_SETTINGS_PARTS,
  SETTINGS_PART_CHARS,
  type SyncFrame,
  type SyncSettingsChunk,
} from '#shared/sync/frames'
import { isRevision } from '#shared/sync/projects'
import type { SyncProject } from '#shared/sync/records'
import { MAX_BODY_BYTES } from '../wire/channel'
import type { Peer } from './peer'

/** Room for what goes around a frame. */
const MAX_FRAME_BYTES = MAX_BODY_BYTES - 1024

function checkSwitches({ meta }: SyncFrame): void {
  const isSwitch = (value: unknown) => value === undefined || typeof value === 'boolean'
  if (!isSwitch(meta?.loudnessEnabled)) throw new Error('统一响度开关状态无效')
  if (!isSwitch(meta?.duckingEnabled) || !isSwitch(meta?.lyricsEnabled)) {
    throw new Error('演出功能开关状态无效')
  }
}

function checkSettings(chunk: SyncSettingsChunk): void {
  const { revision, part, total, data } = chunk
  const isCounted =
    Number.isInteger(total) &&
    total >= 1 &&
    total <= MAX_SETTINGS_PARTS &&
    Number.isInteger(part) &&
    part >= 0
  const isText = typeof data === 'string' && data.length <= SETTINGS_PART_CHARS
  if (!isRevision(revision) || !isCounted || part >= total || !isText || !validRequirements(chunk)) {
    throw new Error('同步设置分块无效')
  }
}

/** The frame as JSON, once for all followers that understand the same. */
function frameTexts(frame: SyncFrame): (peer: Peer) => string {
  const whole = JSON.stringify(frame)
  if (Buffer.byteLength(whole) > MAX_FRAME_BYTES) {
    throw new Error('同步状态过大，请减少同时播放的曲目')
  }
  return ({ facts }) => {
    const meta = frame.meta && understoodMeta(frame.meta, facts.capabilities)
    return meta === frame.meta ? whole : JSON.stringify({ ...frame, meta })
  }
}

export interface Audience {
  /** Everybody who has paired: what one of them can't take over, none of them may get. */
  readonly all: readonly Peer[]
  /** Those that take frames now. */
  readonly ready: readonly Peer[]
}

/**
 * Sends a frame to all who take it. False asks the page to try again: some follower couldn't take such settings
 * over, or nobody took anything. One that has merely missed a frame holds up none of the others.
 */
export function publishFrame(
  frame: SyncFrame,
  { all, ready }: Audience,
  project: SyncProject,
  wallTime: () => number,
): boolean {
  checkSwitches(frame)
  const textFor = frameTexts(frame)
  const { settingsChunk: chunk } = frame
  if (chunk) {
    checkSettings(chunk)
    const marks: SettingsRequirements = chunk
    if (!all.every(({ facts }) => meetsRequirements(marks, facts.capabilities))) return false
    // Whoever is about to be ready gets them the moment that he is.
    if (ready.length === 0) return false
  }
  const named = JSON.stringify(project)
  let taken = 0
  let refused = 0
  for (const peer of ready) {
    if (chunk && chunk.revision <= peer.settings) continue
    const text = `{"type":"frame","project":${named},"at":${wallTime()},"frame":${textFor(peer)}}`
    if (!peer.sendFrame(text)) {
      refused += 1
      continue
    }
    taken += 1
    if (chunk) peer.settingsSent = Math.max(peer.settingsSent, chunk.revision)
  }
  return taken > 0 || refused === 0
}

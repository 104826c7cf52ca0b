import type { Stats } from 'node:fs'

/** What tells an unchanged file from a changed one, without reading it. */
export interface FileIdentity {
  size: number
  mtimeMs: number
  ctimeMs: number
}

export function fileIdentity({ size, mtimeMs, ctimeMs }: Stats | FileIdentity): FileIdentity {
  return { size, mtimeMs, ctimeMs }
}

export function sameFile(known: FileIdentity, now: Stats | FileIdentity): boolean {
  return known.size === now.size && known.mtimeMs === now.mtimeMs && known.ctimeMs === now.ctimeMs
}

/** The identity as text, as links to playback copies record it. */
export function identityText({ size, mtimeMs, ctimeMs }: FileIdentity): string {
  return [size, mtimeMs, ctimeMs].join(':')
}

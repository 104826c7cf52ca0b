/*
 * Declares how links from a time in one card to another card are normalized, checked, set, removed
 * and given new ids. Inputs are readonly; changes come back as the returned show or tracks.
 */
import type { Project, Track, WaveformMarkerLink } from './records'

/**
 * `error` exists only where `ok` is false, so test `ok` first.
 */
export type MarkerLinkCheck = { readonly ok: true } | { readonly ok: false; readonly error: string }

export declare function normalizeMarkerLinks(track: Track): WaveformMarkerLink[]
export declare function normalizeProjectMarkerLinks(project: Project): Project
export declare function validateMarkerLink(
  project: Project,
  sourceId: string,
  time: number,
  targetId: string,
): MarkerLinkCheck
export declare function setMarkerLink(
  project: Project,
  sourceId: string,
  time: number,
  targetId: string,
): Project
export declare function removeMarkerLink(project: Project, sourceId: string, time: number): Project
export declare function remapMarkerLinks(
  tracks: readonly Track[],
  ids: ReadonlyMap<string, string>,
  options?: { readonly retainUnmappedTargets?: boolean },
): Track[]

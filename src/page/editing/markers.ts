import { removeMarkerLink, setMarkerLink, validateMarkerLink } from '#shared/show/markers/marker-links'
import { addWaveformMarker, removeWaveformMarker } from '#shared/show/markers/markers'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { Player } from '../player/player'
import type { EditingOps } from './ops'

type MarkerEdits = Pick<
  EditingOps,
  'addStageMarker' | 'removeStageMarker' | 'clearStageMarkers' | 'linkStageMarker' | 'unlinkStageMarker'
>

/** Markers on the waveform of a card, and the cards that they start. */
export function createMarkerEdits({ library, ops }: Player): MarkerEdits {
  /** A link goes with its marker: the change of the markers puts the show's links right. */
  function changeMarkers(id: string, change: (track: AudioTrack) => readonly number[]): void {
    const track = library.track(id)
    if (!track || !isAudioTrack(track)) return
    const before = track.waveformMarkers ?? []
    const after = change(track)
    if (after.join() === before.join()) return
    ops.patchTrack(id, { waveformMarkers: after.length > 0 ? after : undefined })
  }

  return {
    addStageMarker(id, seconds) {
      changeMarkers(id, (track) => addWaveformMarker(track.waveformMarkers, seconds, track.duration))
    },

    removeStageMarker(id, seconds) {
      changeMarkers(id, (track) => removeWaveformMarker(track.waveformMarkers, seconds, track.duration))
    },

    clearStageMarkers(id) {
      changeMarkers(id, () => [])
    },

    linkStageMarker(sourceId, seconds, targetId) {
      const project = library.projectOf(sourceId)
      if (!project) return
      const check = validateMarkerLink(project, sourceId, seconds, targetId)
      if (!check.ok) return ops.notify(check.error, 'error')
      ops.replaceProject(project, setMarkerLink(project, sourceId, seconds, targetId))
      ops.notify('已关联标记，播放到此处将叠加播放目标音乐')
    },

    unlinkStageMarker(sourceId, seconds) {
      const project = library.projectOf(sourceId)
      if (!project) return
      ops.replaceProject(project, removeMarkerLink(project, sourceId, seconds))
    },
  }
}

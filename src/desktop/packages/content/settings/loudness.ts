import { clearedLoudness, LOUDNESS_FIELDS } from '#shared/effects/loudness-fields'
import { hasRenderedLoudness } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { patched } from '#shared/values'
import { t } from '../../../text/localization'

/** Whether the card carries something of its loudness. */
export const hasLoudness = (card: Track): card is AudioTrack =>
  isAudioTrack(card) && LOUDNESS_FIELDS.some((field) => card[field] !== undefined)

export const countLoudness = ({ tracks }: Project): number => tracks.filter(hasLoudness).length

const mapLoudness = (project: Project, change: (card: AudioTrack) => AudioTrack): Project => ({
  ...project,
  tracks: project.tracks.map((card) => (hasLoudness(card) ? change(card) : card)),
})

/** The show as it sounds without levelling. A copy into which an earlier release rendered it stays what is played. */
export const withoutMeasurements = (project: Project): Project =>
  mapLoudness(project, (card) => patched<AudioTrack>(card, clearedLoudness))

/** Why the loudness can't be taken off a card, in words; null when it can. */
export function boundLoudness(card: AudioTrack): string | null {
  if (!hasRenderedLoudness(card)) return null
  if (!card.originalMediaId) {
    return '此旧演出包缺少还原响度所需的原始音频；请保留统一响度，或在原电脑重新导入原文件后再导出'
  }
  return card.pitchSemitones
    ? '此旧演出包的变调音频已包含响度处理，无法单独取消；请保留统一响度，或在原电脑使用新版重新处理并导出演出包'
    : null
}

/** The show as it was before its loudness was matched; throws in words when a card can't go back to that. */
export const withoutLoudness = (project: Project): Project =>
  mapLoudness(project, (card) => {
    const reason = boundLoudness(card)
    if (reason) throw new Error(t(reason))
    return patched<AudioTrack>(card, {
      ...clearedLoudness,
      ...(hasRenderedLoudness(card) && {
        mediaId: card.originalMediaId,
        originalMediaId: undefined,
        originalSrc: undefined,
        src: undefined,
        waveform: undefined,
        waveformDetail: undefined,
        playbackProfile: undefined,
        seekIndexPending: undefined,
      }),
    })
  })

import { memo, useMemo, useRef } from 'react'
import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { t } from '../../text/i18n'
import { oneDecimal, signed } from './figures'
import { type LibraryLoudnessRow, reachedLoudness } from './plan'
import { useRowsInView } from './use-rows-in-view'

interface ResultsTableProps {
  rows: readonly LibraryLoudnessRow[]
  tracks: readonly Track[]
  /** The levels are heard now. */
  enabled: boolean
}

/** What is known of each card. Only the rows in view are drawn. */
export function ResultsTable({ rows, tracks, enabled }: ResultsTableProps) {
  const body = useRef<HTMLTableSectionElement>(null)
  const { start, end, above, below } = useRowsInView(body, rows.length)
  const targets = useMemo(
    () => new Map(tracks.filter(isAudioTrack).map((track) => [track.id, track.loudnessTargetLufs])),
    [tracks],
  )
  const columns = [
    { title: '歌曲' },
    { title: '检测响度', unit: 'LUFS' },
    { title: '真峰值', unit: 'dBTP' },
    { title: enabled ? '已应用增益' : '已保存增益', unit: 'dB' },
    { title: '状态' },
  ]
  return (
    <table className="loudness-results" aria-rowcount={rows.length + 1}>
      <thead>
        <tr aria-rowindex={1}>
          {columns.map(({ title, unit }) => (
            <th key={title} scope="col">
              {t(title)}
              {unit && <small>{unit}</small>}
            </th>
          ))}
        </tr>
      </thead>
      <tbody ref={body}>
        <tr style={{ height: above }} />
        {rows.slice(start, end).map((row, at) => (
          <ResultRow key={row.id} row={row} targetLufs={targets.get(row.id)} index={start + at + 2} />
        ))}
        <tr style={{ height: below }} />
      </tbody>
    </table>
  )
}

interface ResultRowProps {
  row: LibraryLoudnessRow
  targetLufs: AudioTrack['loudnessTargetLufs']
  index: number
}

const ResultRow = memo(function ResultRow({ row, targetLufs, index }: ResultRowProps) {
  const { title, integratedLufs, truePeakDb, gainDb, legacyProcessed } = row
  const value = (given: number | null, write = oneDecimal) => (given === null ? '—' : write(given))
  const status = statusOf(row, targetLufs)
  return (
    <tr aria-rowindex={index}>
      <th scope="row" title={title}>
        <span className="cut">{title}</span>
        {legacyProcessed && <small>{t('旧版处理副本，可在单曲编辑恢复原始')}</small>}
      </th>
      <td className="figure">{value(integratedLufs)}</td>
      <td className="figure">{value(truePeakDb)}</td>
      <td className="figure">{value(gainDb, signed)}</td>
      <td className={status.look} title={status.text}>
        <span>{status.text}</span>
      </td>
    </tr>
  )
})

function statusOf(row: LibraryLoudnessRow, targetLufs: number | undefined): { text: string; look?: string } {
  if (row.status !== 'measured') {
    return { text: t(row.reason), look: row.status === 'error' ? 'failed' : 'soft' }
  }
  const reached = reachedLoudness(row, targetLufs)
  if (!reached) return { text: t('已检测') }
  if (!reached.limited) return { text: t('已统一') }
  return { text: t('峰值保护 · 实际 {0} LUFS', [oneDecimal(reached.actualLufs)]), look: 'limited' }
}

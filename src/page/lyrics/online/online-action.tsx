import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { type OnlineLyricsRow, onlineLyricsTrackIdentity } from './batch'
import { createOnlineMatching, type MatchingState, type OnlineMatching } from './matching'

interface OnlineLyricsActionProps {
  /** The songs that the page shows. */
  rows: readonly OnlineLyricsRow[]
  /** Another text for every other view of the page. */
  scopeKey: string
  locked: boolean
}

/** Looks for the lyrics of the songs in view at the maker's service; draws nothing where there is none. */
export function OnlineLyricsAction({ rows, scopeKey, locked }: OnlineLyricsActionProps) {
  const matching = useMatching(scopeKey, locked)
  const state = useObservable(matching.state)
  const { pending, remembered, unchecked, ready } = useOpenSongs(rows, matching, state)
  if (!state.history) return null

  const linked = rows.length - pending.length
  const counts = countsOf(state, { linked, remembered: remembered.length, total: rows.length })
  const { running } = state
  const begin = (selection: readonly OnlineLyricsRow[], known: number) =>
    void matching.start(selection, { linked, remembered: known, total: rows.length })
  const label = counts.checked > 0 && unchecked.length > 0 ? '继续在线匹配' : '在线自动匹配'
  const status = statusOf(state, counts, ready)
  return (
    <>
      <Button
        icon={running ? undefined : 'search'}
        busy={running}
        disabled={!running && (locked || !ready || unchecked.length === 0)}
        title={t('按当前演出及分类匹配未关联曲目，仅发送曲名、歌手和时长。')}
        onClick={() => (running ? matching.stop() : begin(unchecked, remembered.length))}
      >
        {t(running ? '停止在线匹配' : label)}
      </Button>
      {remembered.length > 0 && !running && (
        <Button disabled={locked || !ready} onClick={() => begin(remembered, 0)}>
          {t('重新检查未匹配')}
        </Button>
      )}
      {status && <p role="status">{status}</p>}
    </>
  )
}

function useMatching(scopeKey: string, locked: boolean): OnlineMatching {
  const { desktop, env, lyrics } = usePlayer()
  const [matching] = useState(() =>
    createOnlineMatching({ bridge: desktop?.ombrixOnlineLyrics, env, commit: lyrics.onBindings }),
  )
  // Before the next paint, so that nothing of a run is seen in a view that it doesn't belong to.
  useLayoutEffect(() => matching.show({ scopeKey, locked }), [matching, scopeKey, locked])
  useEffect(() => matching.dispose, [matching])
  return matching
}

/** The songs without lyrics: those that the service didn't know, and those it was not asked about. */
function useOpenSongs(rows: readonly OnlineLyricsRow[], matching: OnlineMatching, state: MatchingState) {
  const { history, digests } = state
  const pending = useMemo(() => rows.filter(({ linked }) => !linked), [rows])
  useEffect(() => void matching.learn(pending), [matching, pending])
  return useMemo(() => {
    const digestOf = (row: OnlineLyricsRow) => digests.get(onlineLyricsTrackIdentity(row))
    const isRemembered = (row: OnlineLyricsRow) => history?.has(digestOf(row) ?? '') ?? false
    return {
      pending,
      remembered: pending.filter(isRemembered),
      unchecked: pending.filter((row) => !isRemembered(row)),
      ready: history != null && pending.every((row) => digestOf(row) !== undefined),
    }
  }, [pending, history, digests])
}

interface Counts {
  checked: number
  matched: number
  unmatched: number
  total: number
}

/** While a run goes on its own counts hold: the songs that it has found are no longer open. */
function countsOf(
  { running, batch }: MatchingState,
  now: { linked: number; remembered: number; total: number },
): Counts {
  const { linked, remembered, total } = running && batch ? batch : now
  const progress = running ? batch?.progress : undefined
  const matched = linked + (progress?.matched ?? 0)
  const unmatched = remembered + (progress?.unmatched ?? 0)
  return { checked: matched + unmatched, matched, unmatched, total }
}

function statusOf(state: MatchingState, counts: Counts, ready: boolean): string {
  const { running, batch, message, warning } = state
  const { checked, total, matched, unmatched } = counts
  const progress = batch?.progress
  const pieces: string[] = []
  if (ready && (checked > 0 || running || message)) {
    pieces.push(t('已检查 {0}/{1} 首 · 已匹配 {2} · 未匹配 {3}', [checked, total, matched, unmatched]))
  } else if (running) {
    pieces.push(t('正在连接歌词服务…'))
  }
  if (running && progress?.retryAfter) {
    pieces.push(t('歌词服务限流，{0} 秒后继续', [progress.retryAfter]))
  } else if (running && progress?.preparing) {
    pieces.push(t('正在读取曲目信息…'))
  }
  if (progress?.failed) pieces.push(t('请求失败 {0} 首，可继续检查', [progress.failed]))
  if (message) pieces.push(t(message))
  if (warning) pieces.push(t(warning))
  return pieces.join(' · ')
}

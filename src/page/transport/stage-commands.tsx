/*
 * Draws the row of show commands and passes clicks to the player's ops and commands. What the
 * buttons show and whether they are enabled is read from derived values, guards, sound rules and
 * player state, so the row keeps no playback state of its own. All it remembers is the time of the
 * last accepted click, held in a ref. A click on any button passes the row's capture handler
 * first, which can stop it before the button's own handler runs.
 */
import { type MouseEvent, useRef } from 'react'
import { displayShortcut } from '#shared/keyboard/shortcuts'
import './stage-commands.css'
import { Button } from '../controls/button'
import { Icon } from '../controls/icon'
import { CLASS } from '../marks'
import { useDerived, useGuards, usePlayer, usePlayerState, useSoundRules } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { transportButtonPlaying } from './transport-button'

/** Whoever sees that it was the wrong command, and presses again, takes longer. */
const DOUBLE_CLICK_MS = 300

/** A double click means one: its second half would pause what has just begun, or skip a card. */
function useSingleClicks() {
  // Minus infinity makes the distance to the first click infinite, so that click can never be
  // swallowed.
  const last = useRef(Number.NEGATIVE_INFINITY)
  return (event: MouseEvent) => {
    // Keyboard presses come with detail 0 and pass. A swallowed click does not move the mark: of
    // clicks at 0, 200 and 350 ms the second is dropped, while the third is 350 ms from the first
    // and counts again.
    const isSecondHalf = event.detail > 1 && event.timeStamp - last.current < DOUBLE_CLICK_MS
    if (isSecondHalf) event.stopPropagation()
    else last.current = event.timeStamp
  }
}

/** The commands of the show, in the order in which the hand finds them. */
export function StageCommands({ platform }: { platform: string }) {
  const { ops, commands } = usePlayer()
  // Disables play here and the duck button below; stop looks only at canStop, so this lock does
  // not disable it.
  const locked = useGuards((guards) => guards.commands())
  // Not the same as playing: a start that was asked for but does not sound yet already turns the
  // button into pause.
  const offersPause = useDerived((derived) => {
    const { playing, deck } = derived.transport()
    return transportButtonPlaying(playing, deck)
  })
  const { canNavigate } = useDerived((derived) => derived.nextCard())
  // Either sign is enough, so stop is also offered when playingIds is empty but playingId is still
  // set.
  const canStop = usePlayerState(({ playingIds, playingId }) => playingIds.length > 0 || playingId !== null)
  const { previous, next } = usePlayerState((state) => state.shortcuts)
  const key = (chord: string) => displayShortcut(chord, platform, t)
  const play = t(offersPause ? '暂停' : '播放')
  const clicks = useSingleClicks()
  return (
    <div className={CLASS.stageCommands} onClickCapture={clicks}>
      <DuckButton platform={platform} />
      <Button
        icon="previous"
        title={t('上一首（{0}）', [key(previous)])}
        disabled={!canNavigate}
        onClick={commands.onPrevious}
      >
        {t('上一首')}
      </Button>
      <Button
        look="primary"
        icon={offersPause ? 'pause' : 'play'}
        title={locked ? t('由同步主机控制') : play}
        disabled={locked}
        onClick={ops.toggleCurrentPlayback}
      >
        {play}
      </Button>
      <Button
        icon="stop"
        label={t('停止全部音乐')}
        title={t('停止全部音乐')}
        disabled={!canStop}
        onClick={() => ops.requestStopAll()}
      >
        {t('停止')}
      </Button>
      <button
        type="button"
        className="button"
        title={t('下一首（{0}）', [key(next)])}
        disabled={!canNavigate}
        onClick={commands.onNext}
      >
        <span className="cut">{t('下一首')}</span>
        <Icon name="next" />
      </button>
    </div>
  )
}

function DuckButton({ platform }: { platform: string }) {
  const { ops } = usePlayer()
  const { duckingShortcut } = useUiPreferences()
  const { duckingEnabled, duckingPercent } = useSoundRules()
  const locked = useGuards((guards) => guards.commands())
  const active = usePlayerState((state) => state.duckActive)
  // Stands after the hooks, because React needs the same hooks in each draw even when nothing is
  // shown.
  if (!duckingEnabled) return null
  const shortcut = duckingShortcut && ` · ${displayShortcut(duckingShortcut, platform, t)}`
  return (
    <Button
      icon="duck"
      pressed={active}
      label={t(active ? '恢复音乐音量' : '闪避')}
      title={locked ? t('由同步主机控制') : t('闪避至 {0}%', [duckingPercent]) + shortcut}
      disabled={locked}
      onClick={ops.toggleDucking}
    >
      {active ? `${duckingPercent}%` : t('闪避')}
    </Button>
  )
}

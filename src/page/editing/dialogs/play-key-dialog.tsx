/*
 * Lets the operator press a key for one card and saves it only on confirmation. `PlayKeyDialog`
 * follows `playKeyCard`, finds that card in the open show and closes when it is no longer there.
 * `Recorder` holds the key as a draft: each recorded key replaces it, is tested while drawing, and
 * reaches the card through `ops.assignShortcut`. Until then the text below tells what saving would
 * change.
 */
import { useEffect, useReducer, useRef, useState } from 'react'
import { shortcutAssignmentProblem } from '#shared/keyboard/assignment'
import { normalizeQuickPlayKey } from '#shared/keyboard/play-keys'
import type { ShortcutChord } from '#shared/keyboard/shortcuts'
import { cueLabel } from '#shared/show/cards'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { Button } from '../../controls/button'
import { ShortcutCaptureButton } from '../../controls/capture-button'
import { Icon } from '../../controls/icon'
import { ShortcutFeedback } from '../../controls/shortcut-feedback'
import { FormDialog } from '../../controls/surfaces/form-dialog'
import { useShortcutRecorder } from '../../keyboard/use-shortcut-recorder'
import { REFUSED } from '../../player/commands/shortcuts'
import { useDerived, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/** Records the key that plays a card of the open show, and says who loses it. */
export function PlayKeyDialog() {
  useUiPreferences()
  const { playKeyCard } = usePlayer().editing
  const id = useObservable(playKeyCard)
  const card = useDerived((derived) => derived.activeProject()?.tracks.find((one) => one.id === id))
  // A card that has left the show takes the question with it.
  useEffect(() => {
    if (id && !card) playKeyCard.set(null)
  }, [id, card, playKeyCard])
  // The key gives each card a recorder of its own, so neither the draft nor a refusal is carried
  // over from one card to the next. Cards that aren't audio show no dialog.
  return card && isAudioTrack(card) && <Recorder key={card.id} card={card} />
}

function Recorder({ card }: { card: AudioTrack }) {
  const { editing, ops, platform } = usePlayer()
  const target = { kind: 'track', trackId: card.id } as const
  const [key, setKey] = useState<ShortcutChord | null>(card.quickPlayKey ?? null)
  const [refused, setRefused] = useState('')
  // A count and not a flag: recording a second key has to run the focus effect again, which a
  // value that stays true would not do.
  const [recorded, countRecorded] = useReducer((times: number) => times + 1, 0)
  // Takes the key into the draft only, so it always reports success to the recorder. Whether the
  // key may be used is decided by `problem` and, on saving, by `assignShortcut`. A chord that
  // can't be normalized leaves the draft empty.
  const keep = (_: unknown, chord: ShortcutChord) => {
    change(normalizeQuickPlayKey(chord) ?? null)
    countRecorded()
    return { ok: true, message: '' }
  }
  const { button, feedback } = useShortcutRecorder(target, keep, { startsCapturing: true })
  const problem = shortcutAssignmentProblem(target, key)
  const body = useRef<HTMLDivElement>(null)

  // Otherwise the Enter that is meant to save would be recorded in place of the key.
  useEffect(() => {
    // Skipped at zero, so opening the dialog does not move the focus away from the capture. The
    // button belongs to `FormDialog`, hence the way through the enclosing form.
    if (recorded > 0) body.current?.closest('form')?.querySelector<HTMLElement>('[type="submit"]')?.focus()
  }, [recorded])

  // A refusal was about the key before, so it goes with every change of the draft.
  function change(next: ShortcutChord | null): void {
    setKey(next)
    setRefused('')
  }

  // The dialog closes only if the key was accepted. Otherwise the draft stays, with the reason
  // shown below it.
  function save(): void {
    const answer = ops.assignShortcut(target, key)
    if (answer.ok) editing.playKeyCard.set(null)
    else setRefused(answer.message)
  }

  function consequence(): string {
    // An empty draft takes the key from nobody, so the holders are not looked up. If the card had
    // a key when the draft was emptied, the text says that saving clears it.
    const losers = key && ops.shortcutHolders(target, key)
    if (losers) return t('保存后将替换：{0}', [losers])
    return t(!key && card.quickPlayKey ? '保存后清除本曲按键。' : '保存后生效；取消不会改变现有按键。')
  }

  const { capturing } = button
  // The first reason that applies is shown: a message of the running capture, then a refusal from
  // saving, then a problem with the draft itself. If there is none, the consequence of saving
  // takes the place.
  const error = (capturing && feedback.message) || refused || (problem && REFUSED[problem])
  return (
    <FormDialog
      eyebrow={t('单曲快捷播放')}
      title={t('播放按键')}
      confirm={t('保存')}
      disabled={capturing || problem !== undefined}
      more={
        <Button look="quiet" disabled={!key} onClick={() => change(null)}>
          {t('清除按键')}
        </Button>
      }
      onConfirm={save}
      onClose={() => editing.playKeyCard.set(null)}
    >
      <p className="row">
        <Icon name="disc" />
        <strong className="cut">{cueLabel(card)}</strong>
      </p>
      <p>{t('按下设定的按键，从本曲 IN 点播放。输入文字时不会触发。')}</p>
      <div ref={body} className="row">
        <span>{t('播放按键')}</span>
        <ShortcutCaptureButton {...button} value={key} platform={platform} label={t('单曲快捷播放')} />
      </div>
      <ShortcutFeedback message={error || undefined} error fallback={feedback.fallback ?? consequence()} />
    </FormDialog>
  )
}

/*
 * Pairs a capture button with a clear button for one key, and leaves recording and storing to the
 * caller.
 */
import type { ShortcutChord } from '#shared/keyboard/shortcuts'
import { Button } from '../controls/button'
import { ShortcutCaptureButton } from '../controls/capture-button'
import type { useShortcutRecorder } from '../keyboard/use-shortcut-recorder'
import { usePlayer } from '../player/use-player'
import { t } from '../text/i18n'

interface KeyControlsProps {
  label: string
  value: ShortcutChord
  /**
   * Taken from the recorder hook's return type, so its props can be spread unchanged onto the
   * capture button.
   */
  button: ReturnType<typeof useShortcutRecorder>['button']
  /**
   * Out of reach while value is empty, which stands for no key.
   */
  onClear: () => void
}

/** Shows a key, records another one, and takes it away. */
export function KeyControls({ label, value, button, onClear }: KeyControlsProps) {
  const { platform } = usePlayer()
  return (
    <>
      <ShortcutCaptureButton {...button} value={value} platform={platform} label={label} />
      <Button
        look="quiet"
        dense
        icon="close"
        label={t('清除{0}的按键', [label])}
        title={t('清除按键')}
        disabled={!value}
        onClick={onClear}
      />
    </>
  )
}

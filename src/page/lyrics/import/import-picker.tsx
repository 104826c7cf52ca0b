import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { LyricsImportResult } from '#shared/lyrics/import'
import { Button } from '../../controls/button'
import { isPointerInteraction } from '../../keyboard/playback-focus'
import { focusPlaybackSurface } from '../../keyboard/playback-surface'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { ImportBrowser } from './import-browser'
import { createImportPicker, type ImportPicker } from './picker'

interface LyricsImportPickerProps {
  disabled?: boolean
  onImported: (result: LyricsImportResult) => Promise<void>
}

/** The button that brings LRC files in, and the folder browser that it opens where the system has no dialog for it. */
export function LyricsImportPicker({ disabled = false, onImported }: LyricsImportPickerProps) {
  const picker = usePicker({ disabled, onImported })
  const { directory, busy, error } = useObservable(picker.state)
  const button = useRef<HTMLButtonElement>(null)
  const open = directory !== null
  useFocusBack(button, { open, ready: !busy && !disabled })
  return (
    <>
      <Button
        ref={button}
        icon="import"
        busy={busy && !open}
        disabled={disabled || busy}
        onClick={() => void picker.begin()}
      >
        {busy ? t('正在读取歌词…') : t('导入 LRC')}
      </Button>
      {error && !open && (
        <p className="failure" role="alert">
          {t(error)}
        </p>
      )}
      {open && createPortal(<ImportBrowser picker={picker} disabled={disabled} />, document.body)}
    </>
  )
}

/** Lives as long as the button, and asks for the newest properties when it needs them. */
function usePicker(props: Required<LyricsImportPickerProps>): ImportPicker {
  const { desktop } = usePlayer()
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const [picker] = useState(() =>
    createImportPicker({
      bridge: desktop?.ombrixLyricsImport,
      disabled: () => latest.current.disabled,
      onImported: (result) => latest.current.onImported(result),
    }),
  )
  useEffect(() => picker.close, [picker])
  return picker
}

/** The button is off while its import runs, so the closing dialog can't give the focus back to it. */
function useFocusBack(
  button: RefObject<HTMLButtonElement | null>,
  { open, ready }: { open: boolean; ready: boolean },
): void {
  const owed = useRef(false)
  useEffect(() => {
    if (open) owed.current = true
    const element = button.current
    if (open || !ready || !owed.current || !element) return
    owed.current = false
    const page = element.ownerDocument
    if (page.activeElement !== page.body) return
    element.focus({ preventScroll: true })
    if (isPointerInteraction(page)) focusPlaybackSurface(element, page)
  }, [button, open, ready])
}

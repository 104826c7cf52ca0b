import { useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { WINDOW_KINDS, WINDOW_TITLE_END } from '#shared/windows/kinds'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { windowScale } from '../../windows/measures'
import { type Position, useFloatingPanelDrag } from '../../windows/use-floating-panel-drag'
import { useProWindow } from '../../windows/use-pro-window'
import { ltcInputs, ltcOutputs } from '../output/devices'
import { ProTimecodePanelView } from './panel-view'
import { BOUNDS, useLow } from './placement'
import { timecodePanelSnapshot } from './snapshot'
import './panel.css'

const WINDOW = { width: 360, height: 190 }

/** Appears while timecode runs. Closing or moving it changes nothing but what is seen. */
export function ProTimecodePanel() {
  const { output, chase } = usePlayer().timecode
  const sending = useObservable(output.state) === 'on'
  const receiving = useObservable(chase.state) === 'armed'
  return sending || receiving ? <Panel sending={sending} /> : null
}

function useSnapshot(sending: boolean) {
  const { control, timecode, outputs } = usePlayer()
  const { output, chase, devices } = timecode
  const records = useObservable(outputs.records)
  const midiInput = useObservable(control.chosen)
  const known = {
    sending,
    config: useObservable(control.settings, ({ value }) => value),
    detectedRate: useObservable(chase.rate),
    outputStatus: useObservable(output.status),
    signal: useObservable(chase.signal),
    error: useObservable(control.error),
    midiInputs: useMemo(() => (midiInput ? [midiInput] : []), [midiInput]),
    midiOutputs: useObservable(devices.midiOutputs),
    audioInputs: useMemo(() => ltcInputs(records), [records]),
    audioOutputs: useMemo(() => ltcOutputs(records), [records]),
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: all that is known, and nothing else
  return useMemo(() => timecodePanelSnapshot(known), Object.values(known))
}

function Panel({ sending }: { sending: boolean }) {
  useUiPreferences()
  const { ops, timecode } = usePlayer()
  const snapshot = useSnapshot(sending)
  const low = useLow()
  const [wish, setWish] = useState<'folded' | 'open' | null>(null)
  const collapsed = wish ? wish === 'folded' : low
  const { view, open, close } = useProWindow()
  const position = useRef<Position>(null)

  const dock = () => {
    close()
    setWish(null)
  }
  const detach = () => {
    const scale = windowScale()
    const title = WINDOW_KINDS.timecode.title + WINDOW_TITLE_END
    void open('timecode', title, WINDOW.width * scale, WINDOW.height * scale, dock)
  }
  const shared = {
    snapshot,
    timecode: sending ? timecode.output.label : timecode.chase.label,
    onCollapse: () => setWish(collapsed ? 'open' : 'folded'),
    onDetach: detach,
    onDock: dock,
    onOpenSettings: () => ops.openProSettings('timecode'),
  }
  if (!view) return <Docked {...shared} collapsed={collapsed} position={position} />
  return (
    <>
      <Button dense className="timecode-away" title={t('收回主界面，时间码继续运行')} onClick={dock}>
        {snapshot.format} · {t('时间码状态已弹出')} ↙
      </Button>
      {createPortal(<ProTimecodePanelView {...shared} collapsed={false} detached />, view.root)}
    </>
  )
}

type DockedProps = Omit<Parameters<typeof ProTimecodePanelView>[0], 'detached'> & {
  position: { current: Position | null }
}

function Docked({ position, ...view }: DockedProps) {
  const panel = useRef<HTMLElement>(null)
  const handle = useFloatingPanelDrag(panel, position, { bounds: BOUNDS })
  return <ProTimecodePanelView {...view} detached={false} panel={panel} handle={handle} />
}

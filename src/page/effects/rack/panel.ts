import type { OutputFx } from '#shared/audio/output-fx'
import type { Observable } from '#shared/observable'
import type { LiveLevels } from './live-levels'
import type { FxEdit } from './registry'

/** What the body of every effect gets. */
export interface PanelProps {
  value: OutputFx
  onChange: (edit: FxEdit) => void
  live: Observable<LiveLevels>
}

import type { Feature } from '../features'
import { usePlayer, usePlayerState } from '../player/use-player'
import { t } from '../text/i18n'

/** The side of the function menu: the general settings, then each feature. */
export function SettingsSections({ features }: { features: readonly Feature[] }) {
  const program = usePlayer()
  const tab = usePlayerState((state) => state.settingsTab)
  const { openSettings, openProSettings } = program.ops
  return (
    <nav className="settings-nav" aria-label={t('设置分区')}>
      <div>
        <Section title="通用设置" detail="外观与播放操作" current={tab === 'general'} onOpen={openSettings} />
        {features.map(({ id, title, detail, open }) =>
          open ? (
            <Section key={id} title={title} detail={detail} named onOpen={() => open(program)} />
          ) : (
            <Section
              key={id}
              title={title}
              detail={detail}
              current={tab === id}
              onOpen={() => openProSettings(id)}
            />
          ),
        )}
      </div>
    </nav>
  )
}

interface SectionProps {
  title: string
  detail: string
  current?: boolean
  /** It does something at once, and is called by its title alone. */
  named?: boolean
  onOpen: () => void
}

function Section({ title, detail, current = false, named = false, onOpen }: SectionProps) {
  return (
    <button
      type="button"
      className="place"
      aria-current={current || undefined}
      aria-label={named ? t(title) : undefined}
      onClick={onOpen}
    >
      <span className="cut">
        <strong className="cut">{t(title)}</strong>
        <small>{t(detail)}</small>
      </span>
    </button>
  )
}

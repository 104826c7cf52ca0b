/*
 * Draws the navigation of the settings and marks the section that is open. The open tab lives in
 * the player state: a press calls an operation, and the changed state moves the mark. Features
 * come from the caller. The version line at the bottom holds a published link, if there is one,
 * and a press counter that opens the developer info.
 */
import { useRef } from 'react'
import { DISPLAY_VERSION } from '#shared/text/product'
import { Icon } from '../controls/icon'
import type { Feature } from '../features'
import { usePlayer, usePlayerState } from '../player/use-player'
import { t } from '../text/i18n'
import { useObservable } from '../use-observable'

interface SettingsSectionsProps {
  features: readonly Feature[]
  onDeveloperInfo: () => void
}

/** The side of the function menu: the general settings, each feature, and the makers. */
export function SettingsSections({ features, onDeveloperInfo }: SettingsSectionsProps) {
  const program = usePlayer()
  // Compared with 'general', 'contact' or a feature's id, so a feature must not take either of
  // those two names.
  const tab = usePlayerState((state) => state.settingsTab)
  const { openSettings, openProSettings } = program.ops
  // A feature with its own open function acts at once and gets no current mark; one without it is
  // a tab reached through openProSettings.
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
      <button
        type="button"
        className="place"
        aria-current={tab === 'contact' || undefined}
        onClick={() => openProSettings('contact')}
      >
        <strong className="cut">{t('联系开发者')}</strong>
        <span className="count">
          <Icon name="right" />
        </span>
      </button>
      <Version onDeveloperInfo={onDeveloperInfo} />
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

/**
 * When current is false the attribute is left out altogether, rather than written as "false".
 */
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

const PRESSES = 5
const WITHIN_MS = 3000

/** Who presses the version five times within three seconds learns who made the program. */
function Version({ onDeveloperInfo }: { onDeveloperInfo: () => void }) {
  const { online } = usePlayer()
  const link = useObservable(online.helpContent, (content) => content.versionLink)
  // A ref, not state, because nothing on the page shows the count; since is the time of the first
  // press in the run.
  const run = useRef({ count: 0, since: 0 })

  function press(): void {
    // A monotonic clock, so a change of the system time can't stretch or cut the window.
    const now = performance.now()
    const { count, since } = run.current
    // The window runs from the first press and doesn't slide. Presses at 0, 1000, 2000, 2900 and
    // 3100 ms don't complete: the fifth comes 3100 ms after the first and starts a new run at 1.
    // At exactly 3000 ms it would still count.
    const next =
      count === 0 || now - since > WITHIN_MS ? { count: 1, since: now } : { count: count + 1, since }
    const complete = next.count === PRESSES
    // Cleared on completion, so a sixth press begins a new run instead of opening the dialog
    // again.
    run.current = complete ? { count: 0, since: 0 } : next
    if (complete) onDeveloperInfo()
  }

  return (
    <p className="note">
      {t('当前版本：')}
      <button type="button" className="figure" aria-label={t('当前版本：') + DISPLAY_VERSION} onClick={press}>
        {DISPLAY_VERSION}
      </button>
      {link && (
        <button
          type="button"
          className="version-link"
          onClick={() => void online.openLink(link.url).catch(() => {})}
        >
          {link.label} ↗
        </button>
      )}
    </p>
  )
}

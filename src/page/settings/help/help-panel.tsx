/*
 * Builds the help tab: the built-in guide behind a button, the published entries if there are any,
 * then the diagnostics and the project storage setting. Published content arrives through an
 * observable and appears once it is there, while the guide doesn't depend on it. The state of the
 * exports belongs to the caller and is only passed through.
 */
import { useState } from 'react'
import type { HelpEntry } from '#shared/online/records'
import { PROGRAM_NAME } from '#shared/text/product'
import { Badge } from '../../controls/badge'
import { Icon } from '../../controls/icon'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { type DiagnosticExports, Diagnostics } from './diagnostics'
import { UserGuide } from './guide'
import './help.css'
import { ProjectStorageSettings } from './project-storage'
import { usePublishedLinks } from './published-links'

/**
 * Badge texts by kind of entry. These are source texts and get translated, unlike the published
 * titles and bodies beside them.
 */
const KINDS = { update: '更新说明', guide: '使用教程', notice: '公告' }

/** The guide, what the makers have published, and records for them. */
export function HelpSettings({ exports }: { exports: DiagnosticExports }) {
  const { entries, title } = useObservable(usePlayer().online.helpContent)
  // Closing the guide removes it from the page, so topics opened inside it are closed again the
  // next time.
  const [guideOpen, setGuideOpen] = useState(false)
  return (
    <>
      <section className="help" aria-label={t('使用帮助')}>
        <header>
          <p className="eyebrow">{PROGRAM_NAME.toUpperCase()} / SUPPORT</p>
          <h2>{t('帮助')}</h2>
          <p className="soft">{t('软件说明、操作教程与更新信息')}</p>
        </header>
        <button
          type="button"
          className="guide-button"
          aria-expanded={guideOpen}
          onClick={() => setGuideOpen(!guideOpen)}
        >
          <Icon name="text-file" />
          <span>
            <strong>{t('软件使用说明')}</strong>
            <small>{t('按主题查看常用操作')}</small>
          </span>
          <Icon name={guideOpen ? 'up' : 'down'} />
        </button>
        {guideOpen && <UserGuide />}
        {entries.length > 0 && <PublishedHelp title={title} entries={entries} />}
      </section>
      <Diagnostics exports={exports} />
      <ProjectStorageSettings />
    </>
  )
}

/** Shown as published, in whatever language. */
function PublishedHelp({ title, entries }: { title: string; entries: readonly HelpEntry[] }) {
  // One hook serves all entries, so there is a single failure message. It stands below the list,
  // outside the details elements, and stays visible when an entry is closed; opening any link
  // clears it first.
  const links = usePublishedLinks()
  return (
    <>
      <h3>{title}</h3>
      {entries.map(({ id, kind, date, title: name, body, url, linkLabel }) => (
        <details key={id}>
          <summary>
            <Badge>{t(KINDS[kind])}</Badge>
            <strong>{name}</strong>
            {date && (
              <time className="soft figure" dateTime={date}>
                {date}
              </time>
            )}
            <Icon name="down" />
          </summary>
          {body && <p className="published">{body}</p>}
          {url && (
            <button type="button" className="button" onClick={() => links.open(url)}>
              {linkLabel || t('查看详情')} ↗
            </button>
          )}
        </details>
      ))}
      {links.failure}
    </>
  )
}

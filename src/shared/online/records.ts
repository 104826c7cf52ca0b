/** News, help and names from the makers. Their texts are shown as published, in whatever language. */

export type MessageBlock =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'link'; readonly label: string; readonly url: string }
  /** On the page `src` is a data URL, and `url` empty where the picture leads nowhere. */
  | { readonly type: 'image'; readonly src: string; readonly alt: string; readonly url: string }

/** The message that a start may show. */
export interface Announcement {
  readonly id: string
  readonly title: string
  /** Shown at most once on this computer, or at every start. */
  readonly mode: 'once' | 'every_start'
  readonly blocks: readonly MessageBlock[]
  /** An instant in UTC. */
  readonly expiresAt?: string
}

export interface PublishedLink {
  readonly label: string
  readonly url: string
}

export interface HelpEntry {
  readonly id: string
  readonly kind: 'update' | 'guide' | 'notice'
  readonly title: string
  readonly body: string
  /** Such as 2026-05-31. */
  readonly date?: string
  readonly url?: string
  readonly linkLabel?: string
}

/** What a later publication replaces. */
export interface Revised {
  readonly revision: number
}

export interface HelpContent extends Revised {
  readonly title: string
  readonly entries: readonly HelpEntry[]
  /** Beside the version number. */
  readonly versionLink: PublishedLink | null
}

export interface ContactCode {
  /** May be empty. */
  readonly name: string
  readonly imageDataUrl: string
}

export interface DeveloperInfo extends Revised {
  readonly title: string
  readonly body: string
  readonly links: readonly PublishedLink[]
  readonly contact?: { readonly title: string; readonly body: string; readonly qrs: readonly ContactCode[] }
}

/** What is known before anything was published. */
export const NO_HELP_CONTENT: HelpContent = {
  revision: 0,
  title: '使用帮助与更新',
  entries: [],
  versionLink: null,
}
export const NO_DEVELOPER_INFO: DeveloperInfo = { revision: 0, title: '开发者信息', body: '', links: [] }

/**
 * The names by which one part of the page finds another. A component that leaves its mark out
 * breaks the reader silently: mostly, a key then presses the last clicked button instead of playing.
 *
 * Classes are written as `className={CLASS.inspector}`, marks as `{...marked(MARK.keyExempt)}`;
 * readers use `byClass` and `byMark`.
 */

export const CLASS = {
  /** The window body; set by the app shell, read by header, floating panels and drag regions. Its header is its direct child. */
  shell: 'app-shell',

  // Backdrops are direct children of the shell or of the body: only there the modal state looks for them.
  /** Every dialog; takes the caption's drag mark away. */
  dialogBackdrop: 'dialog-backdrop',
  /** The function menu; as above. */
  supportBackdrop: 'support-backdrop',
  /** The programme sheet, in the shell or in the body; as above. */
  programBackdrop: 'program-sheet-backdrop',

  /** Clock, pause, stop and next: floating panels open below it. */
  transport: 'transport',
  /** The way into the function menu: the timecode panel stands above it. */
  sidebarFoot: 'sidebar-foot',

  // Areas whose controls give the keys back to playback after a touch of the mouse; read by the focus hand-off.
  /** Also read by the key dispatcher: Enter stays with the inspector. */
  inspector: 'inspector',
  /** Otherwise Enter, meant for the selected card, would choose the category again. */
  sidebar: 'sidebar',
  /** Otherwise Enter, meant for the selected card, would take the show lock off again. */
  header: 'app-header',
  masterVolume: 'master-volume',
  footer: 'workspace-footer',
  libraryHead: 'library-head',
  libraryTopbar: 'library-topbar',
  stageCommands: 'stage-command-row',
  stageClock: 'stage-clock',
  stageLocate: 'stage-track-locate',
  waveActions: 'wave-quick-actions',
  floatingWindow: 'pro-floating-window',
  /** The frame of an effect, in its window; read by the key dispatcher too: what turns there owns its keys. */
  effectPanel: 'effect-panel',
  recordingStudio: 'recording-studio',
  fontControl: 'track-font-control',
  operationProgress: 'operation-progress',

  // Header
  /** The empty room between brand and save state; set by the header, watched by the drag-region recovery. */
  dragSpace: 'drag-space',
  /** Put into the drag space by the drag-region recovery, styled by the header. */
  dragRefresh: 'window-drag-refresh-marker',
  /** Put into the header where a floating panel lies over it, styled by the header. */
  captionExclusion: 'floating-caption-exclusion',

  // Read by the key dispatcher
  /** A card and a list row of the library, with `data-track-id`; Enter plays the one that is also `selected`. */
  card: 'track-card',
  row: 'track-list-row',
  selected: 'selected',
  /** On cards and rows inside the marquee that is being drawn; they look selected. */
  swept: 'marquee-preview',
  /** On the library while a marquee is drawn: cards show no hover and their lights rest. */
  sweeping: 'marquee-active',
  /** The panel area of the function menu keeps the scrolling keys. */
  settingsPanels: 'general-settings-panels',
  /** On the workspace while a divider is dragged: Escape belongs to the divider. */
  resizing: 'resizing-panel',

  // The stage waveform, and what lies over it
  /** The frame of the stage waveform; its gestures find it from one of its grips. */
  stageWave: 'stage-wave-shell',
  /** The drawing in it, whose box is the waveform's. */
  waveform: 'actual-waveform',
  /** A message to the stage covers the waveform: its gestures end. */
  monitorNotice: 'monitor-notice-overlay',
} as const

/** Attributes that say "true" while they hold. */
export const MARK = {
  /** The function menu's dialog, and news: playback keys go on working over them; read by the focus hand-off and the key dispatcher. */
  playbackSettings: 'data-playback-settings',
  /** A shortcut recorder that waits for a key: every key is its own; read by both. */
  shortcutCapture: 'data-shortcut-capture',
  /** The text of a note or a programme sheet; gets the focus when it is to be written, and is what scrolls. */
  noteEditor: 'data-note-editor',
  /** A region whose controls own plain keys; read by the key dispatcher. */
  keyExempt: 'data-playback-key-exempt',
  /** An open menu or popover; set by `useDismiss`, read by keys and gestures of the show, which then hold back. */
  escapeDismiss: 'data-escape-dismiss',

  // Modal parts during which the key dispatcher leaves every key alone
  standbyDestinationDialog: 'data-standby-destination-dialog',
  lyricsModal: 'data-lyrics-modal',
  developerInfoModal: 'data-developer-info-modal',
  firewallModal: 'data-firewall-modal',

  // Parts that keep some or all of their own keys; read by the key dispatcher
  songTransferPanel: 'data-song-transfer-panel',
  recordingStudio: 'data-recording-studio',
  monitorOutputControls: 'data-monitor-output-controls',
  playbackDisplayControls: 'data-playback-display-controls',
  standbyDestinationControls: 'data-standby-destination-controls',
  fxPresetControl: 'data-fx-preset-control',
  stopAfterPlayingControls: 'data-stop-after-playing-controls',
  waveformControls: 'data-waveform-controls',
  settingsSubtabs: 'data-settings-subtabs',
  footerShortcutControls: 'data-footer-shortcut-controls',
  packageDialog: 'data-package-dialog',
  editDialog: 'data-edit-dialog',
} as const

/** Attributes whose mere presence, or whose value, tells something. */
export const ATTRIBUTE = {
  /** On the splash; while it exists the key dispatcher leaves every key alone. */
  startupSplash: 'data-startup-splash',
  /** On the shell, "false" while the window can't be seen: styles pause what moves. */
  windowVisible: 'data-window-visible',
  /** On the root of a further window, "true" while it can be seen: what draws live rests otherwise. */
  proWindowVisible: 'data-pro-window-visible',
  /** On the shell while a dialog or the function menu is open; set by the modal state, read by the header's drag rules. */
  dialogOpen: 'data-header-dialog-open',
  /** As above, for the programme sheet. */
  programOpen: 'data-header-program-open',
  /** On the floating panel that was touched last: styles draw it in front. */
  foregroundTool: 'data-foreground-tool',
  /** On cards, list rows and what stands for them out of view: the card's identifier. */
  trackId: 'data-track-id',
  /** Beside it: "music", "note" or "program". Only what is drawn in full says "music". */
  trackKind: 'data-track-kind',
  /** On the root while a marker is dragged to a card. */
  markerLinkDragging: 'data-marker-link-dragging',
  /** On the card that would take it: the library outlines it. */
  markerLinkCandidate: 'data-marker-link-candidate',
  /** On empty cells of the grid: the logical slot that a drop there means; read by the import too. */
  emptySlot: 'data-empty-slot',
  /** On a standby tile, which is a sign and no card. */
  standbyStatus: 'data-standby-status',
} as const

type Mark = (typeof MARK)[keyof typeof MARK]

/** Sent to the menu or popover that was opened last, for Escape. */
export const ESCAPE_DISMISS = 'ombrix:escape-dismiss'

/** The attributes that set these marks, to be spread onto an element. */
export function marked(...marks: Mark[]): Record<string, 'true'> {
  return Object.fromEntries(marks.map((mark) => [mark, 'true']))
}

export const byClass = (name: string) => `.${name}`
export const byMark = (mark: Mark) => `[${mark}="true"]`

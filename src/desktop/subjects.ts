/*
 * Builds the list of subjects that make up the program, most of them from one shared context.
 * `joinSubjects` flattens such a list without sorting it, so moving an entry here shifts its start
 * steps, closing steps and quit steps together. One exception is the quit holds: those made from
 * the closing queues come before the holds that subjects name themselves.
 */
import { audioSubject } from './audio/subject'
import type { DesktopContext } from './context'
import { controlSubject } from './control/subject'
import { diagnosticsSubject } from './diagnostics/subject'
import { editingSubject } from './editing/subject'
import { effectsSubject } from './effects/subject'
import { lanSubject } from './lan/subject'
import { lyricsSubject } from './lyrics/subject'
import { mediaSubject } from './media/subject'
import { onlineSubject } from './online/subject'
import { packagesSubject } from './packages/subject'
import { preferencesSubject } from './preferences/subject'
import type { StorageSwitch } from './project-storage/storage-switch'
import { projectStorageSubject } from './project-storage/subject'
import { recordingSubject } from './recording/subject'
import { remoteSubject } from './remote/subject'
import { scheduleSubject } from './schedule/subject'
import { settingsSubject } from './settings/subject'
import { showSubject } from './show/subject'
import { songsSubject } from './songs/subject'
import { stageSubject } from './stage/subject'
import type { Subject } from './subject'
import { syncSubject } from './sync/subject'
import { systemSubject } from './system/subject'
import { timecodeSubject } from './timecode/subject'
import { windowsSubject } from './windows/subject'

/** All that the program consists of. This order is the order of starting, closing and quitting. */
export function subjectsOf(context: DesktopContext, storageSwitch: StorageSwitch): Subject[] {
  // Created ahead of the list because `lanSubject` needs its `lanFirewallRoute`. The same object
  // then goes into the list, so there is one sync subject and not two. Its factory runs before the
  // others, yet its steps keep the place that the list gives them.
  const sync = syncSubject(context)
  return [
    diagnosticsSubject(context),
    systemSubject(context),
    windowsSubject(context),
    showSubject(context),
    mediaSubject(context),
    recordingSubject(context),
    songsSubject(context),
    audioSubject(),
    effectsSubject(context),
    controlSubject(),
    timecodeSubject(context),
    lyricsSubject(context),
    onlineSubject(context),
    packagesSubject(context),
    preferencesSubject(context),
    editingSubject(context),
    scheduleSubject(context),
    remoteSubject(context),
    settingsSubject(context),
    projectStorageSubject(context, storageSwitch),
    stageSubject(context),
    sync,
    lanSubject(context, sync.lanFirewallRoute),
  ]
}

/*
 * Builds the shared context from what the caller gives, and places its two JSON files in the root
 * of the project storage. The preference effects and emit look up the window in that one object,
 * so a window that opens must be set as mainWindow on it: they wouldn't see one set on a copy.
 */
import { join } from 'node:path'
import { operation } from '#shared/bridge/table'
import type { OpeningContext } from './context'
import { preferenceEffects } from './preferences/effects'
import { Preferences } from './preferences/ui-preferences'
import { MonitorDisplayStore } from './stage/monitor-display'
import { createMenu } from './windows/menu'

interface Beginnings
  extends Pick<OpeningContext, 'host' | 'log' | 'environment' | 'storage' | 'projectStorage'> {
  buildFolder: string
  userFolder: string
}

/** Makes what the window needs. Nothing here reads or writes yet: the start does that. */
export function createOpeningContext({ buildFolder, userFolder, ...given }: Beginnings): OpeningContext {
  const { host, log, storage } = given
  const project = given.projectStorage.root
  const showMenu = createMenu(host)
  const context: OpeningContext = {
    ...given,
    folders: { build: buildFolder, user: userFolder, project },
    preferences: new Preferences({
      file: join(project, 'ui-preferences.json'),
      storage,
      effects: preferenceEffects({
        host,
        // A function, because context is still being built here: reading it at once would throw.
        mainWindow: () => context.mainWindow,
        rebuildMenu: showMenu,
      }),
    }),
    monitorDisplay: new MonitorDisplayStore({
      file: join(project, 'pro-settings-monitorDisplay.json'),
      storage,
      log,
    }),
    showMenu,
    emit(name, value) {
      const window = context.mainWindow
      // Without a live window the value is dropped, not kept for later.
      if (window && !window.destroyed) window.send(operation(name).channel, value)
    },
    server: null,
    mainWindow: null,
    auxiliaryWindows: new Map(),
    closing: false,
    displayBlocker: null,
  }
  return context
}

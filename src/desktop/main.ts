import { dirname } from 'node:path'
import { VERSION } from '#shared/text/product'
import { createChromiumHost } from './host/chromium/chromium-host'
import { startPlayer } from './program'

/** This file lies in the folder "desktop" of the build. */
const buildFolder = dirname(import.meta.dirname)
const environment = process.env

// Not awaited: what the start loads later needs this module to be complete.
void startPlayer(createChromiumHost({ buildFolder, version: VERSION, environment }), {
  buildFolder,
  environment,
})

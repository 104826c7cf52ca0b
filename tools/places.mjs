import { resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '..')

/** Where the built program lies; a second build beside the usual one can be asked for. */
export const buildFolder = resolve(root, process.env.OMBRIX_BUILD_DIR ?? 'build')

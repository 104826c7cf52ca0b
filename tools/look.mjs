// Writes pictures of the running program into "build/pictures", in every theme and language: `npm run look`.
// Further words choose pictures by their names, as in `npm run look -- function-menu main-dark`.
import { join } from 'node:path'

// A build of its own, since only this one holds the sheet of all controls. The other tools read this when they load.
process.env.OMBRIX_SHEET = '1'
process.env.OMBRIX_BUILD_DIR ??= 'build/look'
const { root } = await import('./places.mjs')
const { runTool } = await import('./set-up.mjs')

await runTool(
  async () => {
    const { build } = await import('./build.mjs')
    await build()
    const { runnerImport } = await import('vite')
    const { module } = await runnerImport(join(root, 'tests/look/take-pictures.ts'), {
      root,
      logLevel: 'error',
    })
    const pictures = join(root, 'build/pictures')
    const taken = await module.takePictures(pictures, process.argv.slice(2))
    console.log(`${taken} pictures in ${pictures}`)
  },
  { tests: true },
)

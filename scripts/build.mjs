/** Builds the three parts of Velmora into dist: the interface pages, the page bridges and the main process. */
import { cpSync, existsSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { buildMain } from './buildMain.mjs'
import { root, stamp } from './commands.mjs'
import { newestSource } from './setup.mjs'
import { withoutNode } from './withoutNode.mjs'

// Taken first: what changes during the build is not in it.
const sources = newestSource()

/** Built beside the old one and put in its place when complete: somebody may be running that. */
const dist = join(root, `.setup/build-${process.pid}`)

const pages = build({
  configFile: join(root, 'ui/vite.config.ts'),
  logLevel: 'warn',
  build: {
    outDir: join(dist, 'renderer'),
    emptyOutDir: true,
    // A slow computer is no fault of the build.
    rollupOptions: { checks: { pluginTimings: false } },
  },
})

/** A bridge is one plain script that runs before the page's own. */
const bridges = ['page', 'indicator'].map(name =>
  build({
    configFile: false,
    logLevel: 'warn',
    plugins: [withoutNode],
    build: {
      outDir: join(dist, 'bridge'),
      emptyOutDir: false,
      lib: {
        entry: join(root, `src/bridge/${name}.ts`),
        formats: ['iife'],
        name: '_',
        fileName: () => `${name}.js`,
      },
    },
  }),
)

await Promise.all([pages, ...bridges, buildMain(join(root, 'src/main/main.ts'), join(dist, 'main'))])
// Windows compiles it on the user's computer.
cpSync(join(root, 'packages/windows/helper'), join(dist, 'helper'), { recursive: true })
const packages = join(root, 'dist/packages')
if (existsSync(packages)) renameSync(packages, join(dist, 'packages'))
rmSync(join(root, 'dist'), { recursive: true, force: true })
renameSync(dist, join(root, 'dist'))
stamp('build', sources)

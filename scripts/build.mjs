/** Builds the three parts of Velmora into dist: the interface pages, the page bridges and the main process. */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { buildMain } from './buildMain.mjs'
import { root } from './setup.mjs'

const dist = join(root, 'dist')
rmSync(dist, { recursive: true, force: true })

const pages = build({
  configFile: join(root, 'ui/vite.config.ts'),
  logLevel: 'warn',
  build: { outDir: join(dist, 'renderer'), emptyOutDir: true },
})

/** A bridge is one plain script that runs before the page's own. */
const bridges = ['page', 'indicator'].map(name =>
  build({
    configFile: false,
    logLevel: 'warn',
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

/** Builds the three parts of Velmora into dist: the interface pages, the page bridges and the main process. */
import { rmSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { join } from 'node:path'
import { build } from 'vite'
import { root } from './setup.mjs'

const dist = join(root, 'dist')
rmSync(dist, { recursive: true, force: true })

const common = { configFile: false, logLevel: 'warn' }

const pages = build({
  configFile: join(root, 'ui/vite.config.ts'),
  logLevel: 'warn',
  build: { outDir: join(dist, 'renderer'), emptyOutDir: true },
})

/** A bridge is one plain script that runs before the page's own. */
const bridges = ['page', 'indicator'].map(name =>
  build({
    ...common,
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

/** One file starts faster than hundreds; only the native database module stays outside. */
const main = build({
  ...common,
  ssr: { noExternal: true, external: ['better-sqlite3'] },
  build: {
    ssr: join(root, 'src/main/main.ts'),
    outDir: join(dist, 'main'),
    target: 'node20',
    rollupOptions: {
      external: [...builtinModules, /^node:/, 'better-sqlite3'],
      output: { entryFileNames: 'main.js' },
    },
  },
})

await Promise.all([pages, ...bridges, main])

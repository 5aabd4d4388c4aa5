/** Builds the three parts of Velmora into dist: the interface pages, the page bridges and the main process. */
import { rmSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { root } from './setup.mjs'

const dist = join(root, 'dist')
rmSync(dist, { recursive: true, force: true })

const common = { configFile: false, logLevel: 'warn' }

/** The page's policy allows neither inline scripts nor fonts and images from data addresses in styles. */
const pages = build({
  ...common,
  root: join(root, 'ui'),
  base: './',
  plugins: [react()],
  build: {
    outDir: join(dist, 'ui'),
    assetsInlineLimit: 0,
    modulePreload: false,
    chunkSizeWarningLimit: 2000,
    rollupOptions: { input: [join(root, 'ui/index.html'), join(root, 'ui/indicator.html')] },
  },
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

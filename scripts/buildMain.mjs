import { builtinModules } from 'node:module'
import { build } from 'vite'

/**
 * Bundles a program for Node.js into `main.js` of a folder. A few files start faster than hundreds; only the native
 * database module stays outside. What is imported on demand stays on its own, in the same folder, since the program
 * finds its other files from there.
 */
export function buildMain(entry, outDir) {
  return build({
    configFile: false,
    logLevel: 'warn',
    ssr: { noExternal: true, external: ['better-sqlite3'] },
    build: {
      ssr: entry,
      outDir,
      emptyOutDir: true,
      target: 'node20',
      rollupOptions: {
        external: [...builtinModules, /^node:/, 'better-sqlite3'],
        output: { entryFileNames: 'main.js', chunkFileNames: '[name]-[hash].js' },
      },
    },
  })
}

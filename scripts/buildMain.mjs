import { builtinModules } from 'node:module'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { licences } from './licences.mjs'

/** The program starts these as threads, each from a file of its own. */
const threads = {
  messageThread: sourceOf('packages/platform/src/win32/messageThread.ts'),
  checkpointThread: sourceOf('packages/core/src/store/checkpointThread.ts'),
}
/** They are native. */
const outside = ['koffi', '@napi-rs/keyring']

/**
 * Bundles a program for Node.js into `main.js` of a folder. A few files start faster than hundreds; only native
 * modules stay outside. What is imported on demand stays on its own, in the same folder, since the program
 * finds its other files from there.
 */
export function buildMain(entry, outDir) {
  return build({
    configFile: false,
    logLevel: 'warn',
    plugins: [licences('licences.txt')],
    ssr: { noExternal: true, external: outside },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: true,
      target: 'node24',
      rollupOptions: {
        input: { main: entry, ...threads },
        external: [...builtinModules, /^node:/, ...outside],
        output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
      },
    },
  })
}

function sourceOf(path) {
  return fileURLToPath(new URL(`../${path}`, import.meta.url))
}

import { builtinModules } from 'node:module'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { licences } from './licences.mjs'

/** The program starts these as threads, each from a file of its own. */
const threads = {
  messageThread: sourceOf('packages/platform/src/win32/messageThread.ts'),
  checkpointThread: sourceOf('packages/core/src/store/checkpointThread.ts'),
}
/** They are native, or start programs that lie beside them. */
const outside = ['koffi', '@napi-rs/keyring', 'trash']

/**
 * Bundles a program for Node.js into `main.js` of a folder. A few files start faster than hundreds; only what
 * needs files of its own stays outside. What is imported on demand stays on its own, in the same folder, since the program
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

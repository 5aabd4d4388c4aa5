/**
 * `npm run package`: makes what people install, into dist/packages. Without a name, for every system:
 *
 *   npm run package -- [--sign PROGRAM] [windows] [mac] [linux]
 *
 * PROGRAM is yours, and signs with your certificates. It runs for each file that needs it, in the right order, and gets
 * the file's path; for the Mac, which signs on a Mac only, also the path of a file with the rights that the program needs.
 * There the application's folder comes last: sign it, let Apple notarise it, and staple the answer to it.
 */
import { onKnownNode } from './onKnownNode.mjs'

onKnownNode(async () => {
  const { runTool } = await import('./packages.mjs')
  const { prepare } = await import('./setup.mjs')

  prepare({ forPackages: true })
  runTool('node', ['scripts/installers/make.mjs', ...process.argv.slice(2)])
})

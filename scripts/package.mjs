/**
 * `npm run package`: makes what people install, into dist/packages. Without a name, for every system:
 *
 *   npm run package -- [--sign PROGRAM] [windows] [mac] [linux]
 *
 * PROGRAM is yours, and signs with your certificates. It runs for each file that needs it, in the right order, and gets
 * the file's path; for the Mac, which signs on a Mac only, also the path of a file with the rights that the program needs.
 * There the application's folder comes last: sign it, let Apple notarise it, and staple the answer to it.
 */
import { join } from 'node:path'
import { ownNode, prepare, root, run } from './setup.mjs'

prepare({ forPackages: true })
run(ownNode(), [join(root, 'scripts/installers/make.mjs'), ...process.argv.slice(2)])

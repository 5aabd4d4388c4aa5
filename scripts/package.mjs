/**
 * `npm run package`: makes what people install, into dist/packages. Without a name, for every system:
 *
 *   npm run package -- [windows] [mac] [linux]
 */
import { join } from 'node:path'
import { ownNode, prepare, root, run } from './setup.mjs'

prepare({ forPackages: true })
run(ownNode(), [join(root, 'scripts/installers/make.mjs'), ...process.argv.slice(2)])

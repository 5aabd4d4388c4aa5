/** `npm test`: everything that has to hold before a change lands. Arguments go to the test runner. */
import { prepare, run, say } from './setup.mjs'

prepare({ forTests: true })
const shell = process.platform === 'win32'
say('Checking types.')
run('npx', ['tsc', '--noEmit'], { shell })
run('npx', ['tsc', '--noEmit', '-p', 'ui'], { shell })
say('Checking style.')
run('npx', ['biome', 'check', '.'], { shell })
say('Running the tests.')
run('npx', ['vitest', 'run', ...process.argv.slice(2)], { shell })

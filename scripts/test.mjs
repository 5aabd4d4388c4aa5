/** `npm test`: everything that has to hold before a change lands. Arguments go to the test runner. */
import { prepare, run, say } from './setup.mjs'

prepare({ forTests: true })
const shell = process.platform === 'win32'
say('Checking types and style.')
run('npm', ['run', '--silent', 'check'], { shell })
say('Running the tests.')
if (!process.env.VELMORA_TEST_LLAMA_SERVER)
  say('Skipping those on a real llama.cpp: VELMORA_TEST_LLAMA_SERVER names no server.')
run('npx', ['vitest', 'run', ...process.argv.slice(2)], { shell })

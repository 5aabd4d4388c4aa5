/** `npm test`: everything that has to hold before a change lands. Arguments go to the test runner. */
import { onKnownNode } from './onKnownNode.mjs'

onKnownNode(async () => {
  const { say } = await import('./commands.mjs')
  const { runTool } = await import('./packages.mjs')
  const { prepare } = await import('./setup.mjs')

  prepare({ forTests: true })
  say('Checking types and style.')
  runTool('npm', ['run', '--silent', 'check'])
  say('Running the tests.')
  if (!process.env.VELMORA_TEST_LLAMA_SERVER)
    say('Skipping those on a real llama.cpp: VELMORA_TEST_LLAMA_SERVER names no server.')
  runTool('npx', ['vitest', 'run', ...process.argv.slice(2)])
})

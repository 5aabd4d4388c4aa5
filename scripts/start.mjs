/** `npm start`: sets up what is missing, then runs Velmora with the arguments given. */
import { onKnownNode } from './onKnownNode.mjs'

onKnownNode(async () => {
  const { spawn } = await import('node:child_process')
  const { join } = await import('node:path')
  const { root } = await import('./commands.mjs')
  const { ownNode, usersEnv } = await import('./packages.mjs')
  const { prepare } = await import('./setup.mjs')

  prepare()
  const velmora = spawn(ownNode(), [join(root, 'dist/main/main.js'), ...process.argv.slice(2)], {
    stdio: 'inherit',
    env: usersEnv(),
  })
  // A terminal sends Ctrl+C to both, so this one only waits while Velmora ends its work in order.
  process.on('SIGINT', () => {})
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => velmora.kill(signal))
  velmora.on('exit', (code, signal) => process.exit(signal || code === null ? 1 : code))
})

/** `npm start`: sets up what is missing, then runs Velmora with the arguments given. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ownNode, prepare, root } from './setup.mjs'

prepare()
const velmora = spawn(ownNode(), [join(root, 'dist/main/main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
})
// A terminal sends Ctrl+C to both, so this one only waits while Velmora ends its work in order.
process.on('SIGINT', () => {})
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => velmora.kill(signal))
velmora.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 0)))

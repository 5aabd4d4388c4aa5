/** `npm run bench`: runs every `*.bench.ts` and prints each figure with what it is compared to. */
import { readdirSync } from 'node:fs'
import { join, relative } from 'node:path'
import { createServer } from 'vite'
import { root } from './commands.mjs'
import { prepare } from './setup.mjs'

prepare({ forTests: true })
const only = process.argv[2] ?? ''
const files = ['packages', 'src', 'ui', 'test']
  .flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true }).map(name => join(root, folder, name)),
  )
  .filter(file => file.endsWith('.bench.ts') && !file.includes('node_modules') && file.includes(only))

const vite = await createServer({
  configFile: false,
  root,
  appType: 'custom',
  logLevel: 'error',
  server: { middlewareMode: true, watch: null, ws: false },
  optimizeDeps: { noDiscovery: true },
})
for (const file of files) {
  console.log(relative(root, file))
  const { default: bench } = await vite.ssrLoadModule(file)
  await bench(({ name, value, against }) =>
    console.log(`  ${name.padEnd(58)} ${value.padStart(14)}   ${against}`),
  )
}
await vite.close()
process.exit(0)

/** `npm run check:release`: refuses a release that would contain anything only a development build may have. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './commands.mjs'

/** Digests and revisions nobody has read yet, repositories nobody has named, and hosts that don't exist. */
const PLACEHOLDER = /0{40}|"unknown\/|\/unknown\/|\.example["/]/

const read = file => JSON.parse(readFileSync(join(root, file), 'utf8'))
const isOpen = value => PLACEHOLDER.test(JSON.stringify(value))

const { models } = read('packages/models/catalog/models.json')
const { runtime } = read('packages/models/catalog/runtimes.json')
const { origin, keys } = read('packages/updates/downloadHost.json')
const missing = [
  ...models
    .filter(isOpen)
    .map(({ id }) => `the files of the model ${id} (packages/models/catalog/models.json)`),
  ...(isOpen(runtime)
    ? [`the files of llama.cpp ${runtime.build} (packages/models/catalog/runtimes.json)`]
    : []),
  ...(isOpen(origin) ? ['the address of the download host (packages/updates/downloadHost.json)'] : []),
  ...(keys.length === 0 ? ['a key that signs releases (npm run release -- --new-key)'] : []),
]
if (missing.length > 0) {
  console.error(`Still missing for a release:\n${missing.map(each => `- ${each}`).join('\n')}\n`)
  console.error(
    'Once its publisher has a model, node packages/models/scripts/refresh-catalog.mjs reads its files.',
  )
  process.exit(1)
}

/** `npm run check:release`: refuses a release that would contain anything only a development build may have. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './setup.mjs'

/** Digests and revisions nobody has read yet, repositories nobody has named, and hosts that don't exist. */
const PLACEHOLDER = /0{40}|^unknown\/|\/unknown\/|\.example(?:\/|$)/

const problems = ['models', 'runtimes'].flatMap(name => {
  const file = `packages/models/catalog/${name}.json`
  return placeholders(JSON.parse(readFileSync(join(root, file), 'utf8')), file)
})
const host = 'packages/updates/downloadHost.json'
const settings = JSON.parse(readFileSync(join(root, host), 'utf8'))
problems.push(...placeholders(settings, host))
if (settings.keys.length === 0) problems.push(`${host}: no key signs releases (npm run release -- --new-key)`)
if (problems.length > 0) {
  console.error(`${problems.join('\n')}\n`)
  console.error(`${problems.length} placeholders are left. Those of the catalogues are filled in by`)
  console.error('node packages/models/scripts/refresh-catalog.mjs, on a computer with internet access.')
  process.exit(1)
}

function placeholders(value, path) {
  if (typeof value === 'string') return PLACEHOLDER.test(value) ? [`${path}: ${value}`] : []
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([key, item]) => placeholders(item, `${path} ${item?.id ?? key}`))
}

#!/usr/bin/env node
/**
 * Brings the model catalogue and the runtime catalogue up to date with what their publishers have now: pins each
 * repository and release, and takes the size and SHA-256 of every file from there. Names and texts stay as they are.
 * Run `npm run fix` afterwards.
 *
 *   node packages/models/scripts/refresh-catalog.mjs [RELEASE]
 *
 * RELEASE is the llama.cpp release to pin, such as b11960; without it, the one that is pinned now.
 */
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'

const HUGGING_FACE = 'https://huggingface.co'
const LLAMA_CPP = 'https://api.github.com/repos/ggml-org/llama.cpp'

const fileOf = name => new URL(`../catalog/${name}.json`, import.meta.url)
const read = name => JSON.parse(readFileSync(fileOf(name), 'utf8'))
const problems = []

const models = read('models')
for (const model of models.models) {
  // Velmora publishes its own model, with its digests, in a release of its own.
  if (!model.builtIn) await attempt(model.id, () => refreshModel(model))
}
const runtimes = read('runtimes')
await attempt('llama.cpp', () => refreshRuntime(runtimes.runtime, process.argv[2] ?? runtimes.runtime.build))

const generatedAt = new Date().toISOString()
const content = JSON.stringify([models.models, runtimes.runtime])
const digest = createHash('sha256').update(content).digest('hex')
const catalogVersion = `${generatedAt.slice(0, 10)}.${digest.slice(0, 8)}`
for (const [name, catalog] of Object.entries({ models, runtimes })) {
  Object.assign(catalog, { catalogVersion, generatedAt })
  writeFileSync(fileOf(name), `${JSON.stringify(catalog, null, 2)}\n`)
}
for (const problem of problems) console.error(problem)
process.exit(problems.length > 0 ? 1 : 0)

async function refreshModel(model) {
  const { upstream, variants } = model
  const { sha, siblings } = await ask(`${HUGGING_FACE}/api/models/${upstream.repo}?blobs=true`)
  const base = await ask(`${HUGGING_FACE}/api/models/${upstream.baseModel}`)
  for (const variant of variants) {
    const file = siblings.find(({ rfilename }) => rfilename === variant.file)
    if (!file?.lfs?.sha256) throw new Error(`${upstream.repo} has no file ${variant.file}`)
    variant.url = `${HUGGING_FACE}/${upstream.repo}/resolve/${sha}/${variant.file}`
    variant.sizeBytes = file.lfs.size
    variant.sha256 = file.lfs.sha256
  }
  upstream.revision = sha
  upstream.baseRevision = base.sha
  upstream.url = `${HUGGING_FACE}/${upstream.repo}/tree/${sha}`
}

async function refreshRuntime(runtime, build) {
  const release = await ask(`${LLAMA_CPP}/releases/tags/${build}`)
  const commit = await ask(`${LLAMA_CPP}/commits/${build}`)
  for (const asset of runtime.builds.flatMap(({ assets }) => assets)) {
    const name = asset.name.replaceAll(runtime.build, build)
    const found = release.assets.find(other => other.name === name)
    if (!found?.digest?.startsWith('sha256:')) throw new Error(`${build} has no archive ${name}`)
    asset.name = name
    asset.url = found.browser_download_url
    asset.sizeBytes = found.size
    asset.sha256 = found.digest.slice('sha256:'.length)
  }
  runtime.build = build
  runtime.commit = commit.sha
  runtime.publishedAt = release.published_at
  runtime.releaseUrl = release.html_url
}

async function ask(url) {
  const response = await fetch(url, { headers: { accept: 'application/json' } })
  if (!response.ok) throw new Error(`${url} answered ${response.status}`)
  return response.json()
}

/** One entry that can't be refreshed keeps its old values; the others are none the worse. */
async function attempt(name, refresh) {
  try {
    await refresh()
  } catch (error) {
    problems.push(`${name} was not refreshed: ${error.message}`)
  }
}

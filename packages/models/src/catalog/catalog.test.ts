import { expect, test } from 'vitest'
import { catalog, findBuiltIn, findModel } from './catalog.ts'

test('Every model and file of the catalogue can be told apart and named in a key', () => {
  const variants = catalog.models.flatMap(model => model.variants)
  const assets = catalog.runtime.builds.flatMap(build => build.assets)
  for (const { id } of [...catalog.models, ...variants]) expect(id).toMatch(/^[a-z0-9][a-z0-9._-]{0,63}$/)
  const digests = [...variants, ...assets].map(({ sha256 }) => sha256)
  for (const digest of digests) expect(digest).toMatch(/^[0-9a-f]{64}$/)
  expect(new Set(digests).size).toBe(digests.length)
  for (const { url } of [...variants, ...assets]) expect(url).toMatch(/^https:\/\//)
})

test('Models are found by their exact id', () => {
  expect(findModel('qwen3-4b')?.name).toBe('Qwen3 4B')
  expect(findModel('Qwen3-4B')).toBeUndefined()
  expect(findBuiltIn(catalog)?.model.id).toBe('velmora-orvessa-4b')
  expect(findBuiltIn({ ...catalog, models: catalog.models.slice(1) })).toBeUndefined()
})

import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { NameBoundSites } from './NameBoundSites.ts'

test('knows a site and its parts, also after a restart, until that was in vain', async () => {
  const folder = temporaryFolder()
  const sites = new NameBoundSites(folder)
  await sites.note('https://news.village.example/login', true)
  const next = new NameBoundSites(folder)
  expect(await next.has('https://village.example/')).toBe(true)
  expect(await next.has('https://other.example/')).toBe(false)
  await next.note('https://village.example/', false)
  expect(await new NameBoundSites(folder).has('https://news.village.example/')).toBe(false)
})

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { searchByName } from './searchByName.ts'

it('gives others their turn, however slow a pattern is', async () => {
  const root = temporaryFolder()
  for (let name = 0; name < 50; name++) writeFileSync(join(root, `${name}`), '')
  const stop = new AbortController()
  let tested = 0
  const slow = {
    test() {
      if (tested++ === 0) setTimeout(() => stop.abort())
      const end = performance.now() + 3
      while (performance.now() < end);
      return false
    },
  }
  await searchByName(root, slow, { matches: 1, visits: 1_000, signal: stop.signal })
  expect(tested).toBeLessThan(50)
})

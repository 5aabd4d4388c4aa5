import { expect, test } from 'vitest'
import type { AskedDoor } from './askDoor.ts'
import type { Rest } from './awaitRest.ts'
import { hearPages } from './hearPages.ts'
import type { GatedBrowser, GatedPage } from './serverBrowser.ts'

test('has all pages of a site ask about their messages once somebody acts on one, whichever task they are of', async () => {
  const origins = [
    ['own', 'https://house.example/lamp'],
    ['other', 'https://house.example/'],
    ['other', 'https://news.example/'],
  ] as const
  const pages = origins.map(() => ({ on: () => {} }) as unknown as GatedPage)
  const browser = { on: () => {}, pages: () => pages } as unknown as GatedBrowser
  const ears = hearPages(browser, {} as AskedDoor, {} as Rest)
  const told: string[] = []
  for (const [index, [owner, url]] of origins.entries()) {
    const page = pages[index]
    if (!page) continue
    const hearing = ears.hear(page, {}, Promise.resolve({ owner, pages: [url] }), { kind: 'untilPressed' })
    hearing.then(() => told.push(url))
  }
  await ears.notePress('own', 'https://house.example/lamp')
  await new Promise(resolve => setTimeout(resolve))
  expect(told).toEqual(['https://house.example/lamp', 'https://house.example/'])
})

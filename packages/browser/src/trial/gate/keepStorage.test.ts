import { afterEach, expect, test, vi } from 'vitest'
import { keepStorage } from './keepStorage.ts'
import type { GatedPage } from './serverBrowser.ts'

afterEach(() => void vi.unstubAllGlobals())

/** A tab, whose page keeps things for its site. */
function openTab(url: string) {
  const kept: Record<string, Record<string, string>> = {}
  const tab = {
    go: (to: string) => {
      const { origin } = new URL(to)
      kept[origin] ??= {}
      const store = kept[origin]
      const change = {
        setItem: (key: string, value: string) => Object.assign(store, { [key]: value }),
        removeItem: (key: string) => void delete store[key],
      }
      vi.stubGlobal('location', { origin })
      vi.stubGlobal(
        'localStorage',
        new Proxy(store, { get: (own, key) => Reflect.get(change, key) ?? Reflect.get(own, key) }),
      )
    },
    keep: (key: string, value: string) => localStorage.setItem(key, value),
  }
  tab.go(url)
  const page = { evaluate: async <Given>(run: (given: Given) => unknown, given: Given) => run(given) }
  return { ...tab, kept, page: page as unknown as GatedPage }
}

test('puts back what a refused step changed, and nothing on another site', async () => {
  const { page, kept, go, keep } = openTab('https://a.example/')
  const storage = keepStorage()
  keep('draft', 'Dear Ben')
  await storage.watch(page, 'type', async () => keep('draft', 'Dear Ann'))
  await storage.takeBack(page, 'type')
  expect(kept['https://a.example']).toEqual({ draft: 'Dear Ben' })

  await storage.watch(page, 'link', async () => {
    go('https://b.example/')
    keep('own', '1')
  })
  await storage.takeBack(page, 'link')
  expect(kept['https://b.example']).toEqual({ own: '1' })
})

test('leaves alone a site that the tab has gone to since', async () => {
  const { page, kept, go, keep } = openTab('https://a.example/')
  const storage = keepStorage()
  await storage.watch(page, 'type', async () => keep('draft', 'Dear Ann'))
  go('https://b.example/')
  keep('draft', 'Dear Ann')
  await storage.takeBack(page, 'type')
  expect(kept['https://b.example']).toEqual({ draft: 'Dear Ann' })
})

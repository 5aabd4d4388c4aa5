import { expect, it } from 'vitest'
import { wordsOf } from '../consequence/linkAddress.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { ACTING, mayAct } from './mayAct.ts'
import { onlyReads } from './onlyReads.ts'

const SHOP = { kind: 'page', url: 'https://shop.example/', title: null, httpStatus: null } as const

const json = (value: unknown) => JSON.stringify(value)

it.each<[reads: boolean, method: string, path: string, body?: string, kind?: string]>([
  [true, 'GET', '/api/orders/7'],
  [false, 'GET', '/api/orders/7/delete'],
  [false, 'GET', '/orders/delete.php?id=7', '', 'image'],
  [false, 'GET', '/api?action=order%2Fcancel&id=7'],
  [true, 'GET', '/orders?page=2', '', 'document'],
  [false, 'GET', '/orders?action=cancel&id=7', '', 'document'],
  [true, 'SEARCH', '/items/orders'],
  [true, 'POST', '/count', '', 'ping'],
  [false, 'POST', '/orders/7/delete', '', 'ping'],
  [false, 'POST', '/orders', 'id=7'],
  [false, 'POST', '/orders', '', 'document'],
  [true, 'POST', '/api/search', json({ text: 'lamp' })],
  [false, 'POST', '/api/search/rebuild'],
  [true, 'POST', '/graphql', json({ query: 'query Orders { orders { id } }' })],
  [true, 'POST', '/graphql', json([{ query: '{ orders { id } }' }])],
  [false, 'POST', '/graphql', json([{ query: '{ a }' }, { query: 'mutation { pay(id: 7) }' }])],
  [false, 'POST', '/graphql', json({ query: 'fragment F on Order { id } mutation { pay { ...F } }' })],
  [true, 'POST', '/rpc', json({ method: 'torrent-get' })],
  [false, 'POST', '/rpc', json({ method: 'torrent-start' })],
  [false, 'POST', '/rpc', json({ method: 'getOrCreate' })],
  [false, '', '', json({ type: 'orders/pay' }), 'message'],
  [true, '', '', json({ type: 'ping', id: 7 }), 'message'],
  [true, '', '', '3', 'message'],
  [false, '', '', '', 'message'],
])('%s: %s %s %s', (reads, method, path, body = '', kind = 'fetch') => {
  const url = `https://shop.example${path}`
  expect(onlyReads({ method, url, kind, body }, SHOP)).toBe(reads)
  // What may do something has to wait until it is judged.
  const isJudged = method !== 'GET' || kind === 'document' || mayAct(url, kind === 'image', ACTING, wordsOf)
  expect(reads || isJudged).toBe(true)
})

it('knows services that only count, except on their own pages', () => {
  const isRead = (url: string, page: PageState = SHOP) =>
    onlyReads({ method: 'POST', url, kind: 'fetch', body: '{}' }, page)
  expect(isRead('https://eu.posthog.com/e/')).toBe(true)
  expect(isRead('https://eu.posthog.com/e/', { ...SHOP, url: 'https://eu.posthog.com/flags' })).toBe(false)
  expect(isRead('https://api.stripe.com/v1/payment_intents/7/confirm')).toBe(false)
})

it('lets no address out that holds what was entered', () => {
  const form = { method: 'GET', url: 'https://shop.example/hold?to=Ben', kind: 'document', body: '' }
  expect([true, false].map(isWrittenOn => onlyReads(form, { ...SHOP, isWrittenOn }))).toEqual([false, true])
})

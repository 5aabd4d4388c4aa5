import { expect, it } from 'vitest'
import { judgeRequest } from './judgeRequest.ts'

const SHOP = { kind: 'page', url: 'https://shop.example/', title: null, httpStatus: null } as const

it.each([
  ['input', 'GET', '/api/orders/7', ''],
  ['delete', 'GET', '/api/orders/7/delete', ''],
  ['delete', 'DELETE', '/api/orders/7', ''],
  ['delete', 'POST', '/orders', 'action=delete&id=7'],
  ['delete', 'POST', '/rpc', '{"method":"torrent-remove","id":7}'],
  ['purchase', 'POST', '/orders/7/refund', '{}'],
  ['communicate', 'POST', '/orders', '{"text":"Delete nothing, please"}'],
])('%s: %s %s %s', (cls, method, path, body) => {
  const request = { method, url: `https://shop.example${path}`, kind: 'fetch', body }
  expect(judgeRequest(request, SHOP).cls).toBe(cls)
})

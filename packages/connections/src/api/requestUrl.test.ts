import { expect, it } from 'vitest'
import { requestUrl } from './requestUrl.ts'

const BASE = 'https://api.example.com/v1'

it.each([
  [BASE, '/users/me', 'https://api.example.com/v1/users/me'],
  [`${BASE}/`, '/', 'https://api.example.com/v1/'],
  ['https://api.example.com', '/anything?a=1', 'https://api.example.com/anything?a=1'],
  [BASE, 'users', undefined],
  [BASE, '//evil.example/x', undefined],
  [BASE, '/\\evil.example', undefined],
  [BASE, '/a/../../admin', undefined],
  [BASE, '/a/./b', undefined],
  [BASE, '/..', undefined],
  [BASE, '/%2e%2e/admin', undefined],
  [BASE, '/a\tb', undefined],
  ['not an address', '/', undefined],
])('%s and %s give %s', (base, path, url) => {
  expect(requestUrl(base, { path })?.href).toBe(url)
})

it('lets the query replace what the path brought', () => {
  const url = requestUrl(BASE, { path: '/find?page=1&q=a', query: { page: '2', sort: 'a&b' } })
  expect(url?.search).toBe('?page=2&q=a&sort=a%26b')
})

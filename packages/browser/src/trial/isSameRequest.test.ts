import { expect, test } from 'vitest'
import { isSameRequest } from './isSameRequest.ts'

const post = (url: string, body = '') => ({
  method: 'POST',
  url: `https://a.example${url}`,
  kind: 'xhr',
  body,
})

/** By a page's clock, and never at a full minute. */
const stamp = (agoMs: number) => new Date(hour(0) + 1_234 - agoMs).toISOString()
const hour = (later: number) => (Math.floor(Date.now() / 3_600_000) + later) * 3_600_000

test.each([
  ['the same', post('/book', 'seat=7'), post('/book', 'seat=7'), true],
  ['another thing', post('/book', 'seat=7'), post('/book', 'seat=8'), false],
  ['another place', post('/rows/7/book'), post('/rows/8/book'), false],
  ['a new token', post('/book', 'csrf_token=a1b2&seat=7'), post('/book', 'csrf_token=c3&seat=7'), true],
  ['a later time', post(`/book?_=${Date.now() - 60_000}`), post(`/book?_=${Date.now()}`), true],
  [
    'a later time in short',
    post(`/rows?id=7&${(Date.now() - 60_000).toString(36)}`),
    post(`/rows?id=7&${Date.now().toString(36)}`),
    true,
  ],
  ['another name in short', post('/rows?id=7&a1b2c3d4'), post('/rows?id=7&a1b2c3d5'), false],
  [
    'what keeps caches away',
    post('/rows', 'no=7&_nocache=17988028'),
    post('/rows', 'no=7&_nocache=31'),
    true,
  ],
  [
    'a later time in words',
    post('/book', `{"seat":7,"at":"${stamp(60_000)}"}`),
    post('/book', `{"seat":7,"at":"${stamp(0)}"}`),
    true,
  ],
  ['another time that was chosen', post('/book', `at=${hour(1)}`), post('/book', `at=${hour(2)}`), false],
  [
    'another time that was chosen, in words',
    post('/book', `at=${new Date(hour(1)).toISOString()}`),
    post('/book', `at=${new Date(hour(2)).toISOString()}`),
    false,
  ],
  [
    'a later call',
    post('/json', '{"method":"remove","params":[7],"id":12}'),
    post('/json', '{"method":"remove","params":[7],"id":19}'),
    true,
  ],
  [
    'a call for another thing',
    post('/json', '{"method":"remove","params":[7],"id":12}'),
    post('/json', '{"method":"remove","params":[8],"id":12}'),
    false,
  ],
])('tells %s', (_, before, now, isSame) => {
  expect(isSameRequest(before, now)).toBe(isSame)
})

import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { judgeRequest } from './judgeRequest.ts'
import { HARMLESS } from './verdict.ts'

const HERE = 'https://shop.example/index.php?route=/processes'

it.each([
  ['Show full queries', '/processes', 'full=1&server=1', true],
  ['Duration', '/processes', 'column_name=Duration&sort_order=ASC', true],
  ['Kitchen lamp', '/processes', 'lamp=1', false],
  ['Show full queries', '/lamp', 'full=1', false],
  ['Show full queries', '/processes', 'action=start', false],
  ['Show full queries', '/processes/kill', 'full=1', false],
  ['Setup', '/processes/log-vars', 'server=1', true],
  ['Setup', '/processes/delete', 'server=1', false],
  ['Setup', '/logs', 'server=1', false],
  ['Remove', '/processes/log-vars', 'server=1', false],
])('lets the link "%s" of its own page tell "%s" %s: %s', (pressed, route, body, isSo) => {
  const leads = (url: string) => `\n  - /url: ${url}`
  const own = leads('index.php?route=/processes')
  const outline = (to: string) => `- link "Show full queries"${to}
- link "Kitchen lamp"${to}
- columnheader:
  - link "Duration"${to.replaceAll('\n', '\n  ')}
- link "Setup"${leads('"#setupDialog"')}
- link "Remove"${leads('"#setupDialog"')}`
  const judge = (shown: string) => {
    const page = {
      kind: 'page',
      url: HERE,
      title: null,
      httpStatus: null,
      reading: readingOf(shown),
    } as const
    const url = `https://shop.example/index.php?route=${route}`
    const request = { method: 'POST', url, kind: 'xhr', body: `${body}&token=59732f2c3e753d4e793c48` }
    return judgeRequest(request, page, { isFilling: false, isTyped: false, pressed }) === HARMLESS
  }
  expect(judge(outline(own))).toBe(isSo)
  expect(judge(outline(leads('"#"')))).toBe(isSo && pressed === 'Setup')
})

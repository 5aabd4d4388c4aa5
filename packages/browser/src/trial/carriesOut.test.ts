import { expect, it } from 'vitest'
import { HARMLESS, UNSURE, verdictOf } from '../consequence/verdict.ts'
import { carriesOut } from './carriesOut.ts'

const ACTION = { class: 'input', summary: '', targets: [], consequential: false, reversible: true } as const
const post = (body: string, url = '/index.php?route=/names/find-replace') => ({
  method: 'POST',
  url: `https://club.example${url}`,
  kind: 'xhr',
  body,
})
const press = (name: string) => ({
  told: { id: name, tool: '', name, announced: HARMLESS, action: { ...ACTION, needsForeground: false } },
  sentAgreed: [post('find=Ann&with=Anne&column=1&submit=Go')],
})

it.each([
  ['what was shown', 'Replace', post('text=Ann&with=Anne&column=1&replace=true'), true],
  ['the same once more', 'Replace', post('find=Ann&with=Anne&column=1&submit=Go'), false],
  ['something else', 'Replace', post('text=Ann&with=Anna&column=1&replace=true'), false],
  ['more of it', 'Replace', post('text=Ann&with=Anne&replace=true'), false],
  ['another deed', 'Delete', post('text=Ann&with=Anne&column=1&delete=true'), false],
  ['it elsewhere', 'Replace', post('text=Ann&with=Anne&column=1&replace=true', '/replace'), false],
])('has %s done by "%s" as the user agreed before: %s', (_, name, request, isSo) => {
  expect(carriesOut({ request, verdict: UNSURE }, press(name), press('Go'))).toBe(isSo)
  expect(carriesOut({ request, verdict: verdictOf('purchase') }, press(name), press('Go'))).toBe(false)
})

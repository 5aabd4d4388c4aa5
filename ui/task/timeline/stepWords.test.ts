import type { PolicyDecision } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { errorWords, permissionWords, summaryWords } from './stepWords.ts'

test.each<[PolicyDecision['effect'], PolicyDecision['layer'], string, string | null]>([
  ['allow', 'default', '"navigate" is allowed by default within this agent\'s grants.', null],
  [
    'deny',
    'autonomy',
    'This task runs in Suggest mode: only observation is allowed.',
    'This task only makes a plan.',
  ],
  ['deny', 'parent', 'The tool "web_read" is not granted to this agent.', 'This agent may not do that.'],
  [
    'deny',
    'grant',
    'This agent is not allowed to use path "/a", domain "b.c".',
    'This agent may not use "/a", "b.c".',
  ],
  ['deny', 'rule', 'Denied by a rule: no mails', 'Denied by a rule: no mails'],
])('%s, %s: %s', (effect, layer, reason, words) => {
  expect(permissionWords({ effect, layer, reason, alwaysAsk: false })).toBe(words)
})

test.each([
  [
    '"/home/ana/a. b.txt" already exists. Use mode "overwrite" or "append" to change it.',
    '"/home/ana/a. b.txt" already exists.',
  ],
  ['"/a" looks like a binary file; files_read only returns text.', '"/a" looks like a binary file.'],
  ['The user stopped "python"; what it had done stays.', 'You stopped "python"; what it had done stays.'],
  [
    'Could not read "/a/b. c.txt": ENOENT: no such file or directory, stat \'/a/b. c.txt\'',
    'Could not read "/a/b. c.txt": no such file or directory.',
  ],
  [
    'Could not write "/a": ENOSPC: no space left on device, write',
    'Could not write "/a": no space left on device.',
  ],
  ['Timed out after 30 seconds.', 'Timed out after 30 seconds.'],
  ['www.example.com could not be found.', 'www.example.com could not be found.'],
  ['interrupted', null],
  ['Input possibly truncated (max_tokens).', null],
])('%s', (error, words) => {
  expect(errorWords(error)).toBe(words)
})

test('a step names no reference that only the agent knows', () => {
  const typed = 'Type "e5 (no label)" into textbox f3e17 (no label) on a.example'
  expect(summaryWords(typed)).toBe('Type "e5 (no label)" into textbox (no label) on a.example')
})

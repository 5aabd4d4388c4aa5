import { expect, test } from 'vitest'
import { callsInText } from './callsInText.ts'

const tools = new Set(['files_list'])
const CALL = '{"name": "files_list", "arguments": {"path": "/home"}}'

test.each([
  ['alone', CALL],
  ['after a thought', `<think>I look.</think>\n${CALL}`],
  ['in a fence', `\`\`\`json\n${CALL}\n\`\`\``],
  ['with other names', '{"type": "function", "name": "files_list", "parameters": {"path": "/home"}}'],
  ['inside a function', `{"type": "function", "function": ${CALL}}`],
  ['in a list', `[${CALL}]`],
  ['between tags, after words', `I look.\n<tool_call>\n${CALL}\n</tool_call>`],
])('finds a call that was written %s', (_, text) => {
  const written = { name: 'files_list', arguments: expect.stringMatching(/^\{"path": ?"\/home"\}$/) }
  expect(callsInText(text, tools)?.calls).toMatchObject([{ type: 'function', function: written }])
})

test.each([
  ['an answer about a call', `This lists your files: ${CALL}`],
  ['data that the user asked for', '{"name": "Ana", "arguments": {"path": "/home"}}'],
  ['a call that it thought better of', `<think><tool_call>${CALL}</tool_call> No.</think>\nMay I?`],
  ['words', 'Done.'],
])('takes %s as it is', (_, text) => {
  expect(callsInText(text, tools)).toBeUndefined()
})

test('blanks in which a model lost itself take no time', () => {
  const begun = process.cpuUsage()
  const blanks = '\n'.repeat(100_000)
  for (const text of [`<tool_call>{${blanks}}`, `\`\`\`json${blanks}{`])
    expect(callsInText(text, tools)).toBeUndefined()
  expect(process.cpuUsage(begun).user / 1000).toBeLessThan(1_000)
})

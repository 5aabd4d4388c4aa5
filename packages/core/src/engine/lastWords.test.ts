import { expect, it } from 'vitest'
import { lastWords } from './lastWords.ts'

it.each([
  ['a text', 'It is done.', 'It is done.'],
  [
    'blocks',
    [
      { type: 'text', text: 'One.' },
      { type: 'thinking', thinking: 'hm' },
      { type: 'text', text: 'Two.' },
    ],
    'One.\nTwo.',
  ],
  [
    'a chat message',
    { role: 'assistant', content: '<think>So.</think>The answer is 42.' },
    'The answer is 42.',
  ],
  ['blank text', [{ type: 'text', text: '\n\n' }], 'The agent stopped without reporting a result.'],
  ['nothing', [], 'The agent stopped without reporting a result.'],
])('takes the summary from %s', (_, content, summary) => {
  expect(lastWords({ role: 'assistant', content })).toBe(summary)
})

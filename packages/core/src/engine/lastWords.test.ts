import { expect, it } from 'vitest'
import type { TranscriptMessage } from '../agent/contract.ts'
import { closingWords } from './lastWords.ts'
import { NUDGE } from './taskTexts.ts'

const said = (content: TranscriptMessage['content']) => ({ role: 'assistant', content }) as const
const heard = (content: TranscriptMessage['content']) => ({ role: 'user', content }) as const

it.each<[string, TranscriptMessage[], string]>([
  ['a text', [said('It is done.')], 'It is done.'],
  [
    'blocks',
    [
      said([
        { type: 'text', text: 'One.' },
        { type: 'thinking', thinking: 'hm' },
        { type: 'text', text: 'Two.' },
      ]),
    ],
    'One.\nTwo.',
  ],
  [
    'a chat message',
    [said({ role: 'assistant', content: '<think>So.</think>It is 42.<think>Or' })],
    'It is 42.',
  ],
  ['what was said before a reminder', [said('It is 42.'), heard(NUDGE), said([])], 'It is 42.'],
  [
    'all that was said since the last step, and nothing twice',
    [
      said('First I look.'),
      heard({ kind: 'tool_results', results: [], notes: [] }),
      said('It is 42.\n\nYou see?'),
      heard(NUDGE),
      said('It is 42.\n\nLet me know if you need anything else!'),
    ],
    'It is 42.\n\nYou see?\n\nLet me know if you need anything else!',
  ],
  ['nothing that answered something else', [said('It is 42.'), heard('And twice that?'), said('\n')], ''],
])('takes the summary from %s', (_, messages, summary) => {
  expect(closingWords([heard('What is it?'), ...messages])).toBe(summary)
})

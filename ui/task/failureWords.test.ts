import { expect, test } from 'vitest'
import { failureWords } from './failureWords.ts'

test.each([
  [
    'The model declined to continue this task (cyber). It could harm others.',
    { what: 'The model declined to do this. It could harm others.', refused: true },
  ],
  [
    'Model request failed: messages.1: image exceeds 5 MB',
    {
      what: 'The model’s service couldn’t take what Velmora sent it.',
      detail: 'messages.1: image exceeds 5 MB',
    },
  ],
  ['The page asked for a sign-in.', { what: 'The page asked for a sign-in.' }],
])('%s', (error, words) => {
  expect(failureWords(error)).toEqual(words)
})

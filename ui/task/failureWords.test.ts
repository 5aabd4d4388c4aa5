import type { TaskCause } from '@velmora/core/types'
import { expect, test } from 'vitest'
import { failureWords } from './failureWords.ts'

const IMAGE = 'messages.1: image exceeds 5 MB'

test.each<[TaskCause | null, ReturnType<typeof failureWords>]>([
  [
    { kind: 'refused', category: 'cyber', explanation: 'It could harm others.' },
    { what: 'The model declined to do this. It could harm others.', refused: true },
  ],
  [
    { kind: 'request_refused', detail: IMAGE },
    { what: 'The model’s service couldn’t take what Velmora sent it.', detail: IMAGE },
  ],
  [null, { what: 'The page asked for a sign-in.' }],
])('%j', (cause, words) => {
  expect(failureWords({ cause, stateReason: 'The page asked for a sign-in.' })).toEqual(words)
})

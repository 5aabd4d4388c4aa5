import { expect, it } from 'vitest'
import { parseAriaSnapshot } from '../../session/ariaSnapshot.ts'
import { classifyActivation } from '../classifyActivation.ts'
import { phrasesOf } from '../phrases.ts'
import { LANGUAGES } from './index.ts'

const languages = Object.entries(LANGUAGES)

it.each(languages)('has words in every list of %s', (_, language) => {
  const emptyIn = (lists: object): readonly string[] =>
    Object.entries(lists).flatMap(([name, list]) => {
      if (typeof list === 'object') return emptyIn(list)
      return phrasesOf(String(list)).length > 0 ? [] : [name]
    })
  expect(emptyIn(language)).toEqual([])
})

it.each(languages)('asks before "Next" in %s where that can spend money', (_, { next }) => {
  const checkout = {
    kind: 'page',
    url: 'https://shop.example/checkout',
    title: '',
    httpStatus: null,
  } as const
  const page = { ...checkout, url: 'https://shop.example/' }
  const verdicts = phrasesOf(next).map(name => {
    const button = `- button "${name}" [ref=e1]`
    const dialog = `- dialog:\n  - paragraph: Transfer 500 € to Bob?\n  ${button}`
    return [
      classifyActivation(parseAriaSnapshot(button).get('e1'), checkout).cls,
      classifyActivation(parseAriaSnapshot(dialog).get('e1'), page).cls,
      classifyActivation(parseAriaSnapshot(button).get('e1'), page).cls,
    ]
  })
  expect(verdicts).toEqual(verdicts.map(() => ['purchase', 'purchase', 'input']))
})

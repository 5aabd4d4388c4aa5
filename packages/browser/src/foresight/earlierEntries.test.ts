import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { earlierEntries } from './earlierEntries.ts'

it('folds what still stands in another field, and not what the page has made a tag of', () => {
  const toldWith = (text: string) => {
    const reading = readingOf(`- textbox "Tag" [ref=e1]: ${text}`)
    return earlierEntries([{ label: 'Tag', value: 'Alto', ref: 'e1' }], reading, [])
  }
  expect(toldWith('Alto')).toMatchObject([{ value: 'Tag: Alto', folds: true }])
  expect(toldWith('""')).toEqual([{ label: 'Entered before', value: 'Tag: Alto' }])
})

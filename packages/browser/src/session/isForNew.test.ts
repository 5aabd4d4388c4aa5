import { expect, it } from 'vitest'
import { isForNew } from './isForNew.ts'
import { readingOf } from './PageReading.ts'

it('takes names that nobody told the page for those of something new, but not in a dialog where one only wrote', () => {
  const page = (name: string) => ({
    ...readingOf(`- button "Plants" [ref=e1]\n- dialog [ref=e2]:\n  - textbox "Name" [ref=e3]: ${name}`),
    told: new Set(['house']),
  })
  const [before, shown] = [page('Garden'), page('Barn')]
  const isNewFor = (ref: string) => {
    const [element, part] = [before.elements.get(ref), shown.elements.get('e2')]
    return part && isForNew({ element, reading: before }, part, shown)
  }
  expect(['e1', 'e3'].map(isNewFor)).toEqual([true, false])
})

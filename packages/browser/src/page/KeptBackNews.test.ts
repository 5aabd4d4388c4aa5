import { expect, it } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import type { ToldStep } from '../session/Entries.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { KeptBackNews } from './KeptBackNews.ts'

it('tells what to enter again after a “no”, since many a page closes its dialog all the same', () => {
  const news = new KeptBackNews()
  const rate = { label: 'Rate', value: '1500', ref: 'e1' }
  news.add('refused', undefined, [rate, { label: '', value: 'Anna’s "new"\nphone', ref: 'e2' }])
  expect(news.take(false).join()).toMatch(/still wanted: "Rate": "1500", "Anna’s \\"new\\" phone"\.$/)
  news.add('refused', undefined)
  expect(news.take(false).join()).not.toContain('Enter again')
})

it('advises to open the page anew only while the agent hasn’t', () => {
  const adviceAfter = (isOpenedAnew: boolean) => {
    const news = new KeptBackNews()
    news.add('refused', TYPING)
    return news
      .take(isOpenedAnew)
      .join()
      .match(/open it anew/)?.[0]
  }
  expect([false, true].map(adviceAfter)).toEqual(['open it anew', undefined])
})

const TYPING: ToldStep = {
  id: 'health',
  tool: 'browser_type',
  action: browserDraft('input', 'Type "Health"', []),
  name: 'Category',
  announced: HARMLESS,
}

it.each([
  ['the refused step is agreed to after all', TYPING, [], false],
  ['something else is agreed to in its field', { ...TYPING, id: 'others' }, ['e1'], false],
  ['something is agreed to in another field', { ...TYPING, id: 'others' }, ['e2'], true],
])('tells of a “no” unless that is settled: %s', (_, agreed, refs, isTold) => {
  const news = new KeptBackNews()
  news.add('refused', TYPING, [{ label: 'Category', value: 'Health', ref: 'e1', step: TYPING }])
  news.withdraw(
    agreed,
    refs.map(ref => ({ label: 'Category', value: 'Others', ref })),
  )
  const told = news.take(false).join()
  expect(told !== '').toBe(isTold)
  // Just that the user didn't want.
  expect(told).not.toContain('Enter again')
})

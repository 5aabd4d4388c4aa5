import { expect, it } from 'vitest'
import { KeptBackNews } from './KeptBackNews.ts'

it('tells what to enter again after a “no”, since many a page closes its dialog all the same', () => {
  const news = new KeptBackNews()
  const rate = { label: 'Rate', value: '1500', ref: 'e1' }
  news.add('refused', undefined, [rate, { label: '', value: 'Anna’s "new"\nphone', ref: 'e2' }])
  expect(news.take().join()).toMatch(/still wanted: "Rate": "1500", "Anna’s \\"new\\" phone"\.$/)
  news.add('refused', undefined)
  expect(news.take().join()).not.toContain('Enter again')
})

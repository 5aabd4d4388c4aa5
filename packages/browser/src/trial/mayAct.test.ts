import { expect, it } from 'vitest'
import { wordsThat } from '../consequence/commands.ts'
import { judgeRequest } from '../consequence/judgeRequest.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { HARMLESS } from '../consequence/verdict.ts'
import { ACTING, mayAct } from './mayAct.ts'

const PAGE = { kind: 'page', url: 'https://shop.example/', title: null, httpStatus: null } as const

it('has every address wait that asks', () => {
  // The last two say nothing that anybody knows.
  const known = wordsThat(({ cls }) => cls !== undefined)
  const words = [...known.words, ...known.parts, 'zap', 'zaps']
  const addresses = words.flatMap(word =>
    [
      `/${word}`,
      `/${word}.php?id=7`,
      `/${word}/7`,
      `/orders/7/${word}`,
      `/orders/7f3a9c21e/${word}-all?page=2`,
      `/orders?action=${word}&id=7`,
      `/orders?id=7;${word}`,
      `/orders?what=${word}&order_id=7`,
      `/orders/${encodeURIComponent(word)}/garden`,
      `/orders?subaction=my${word}&_nonce=5d41402abc`,
      `/${word}?zap=3`,
      `/${word}/12/1`,
      `/lamp?${word}=red`,
    ].map(path => `https://shop.example${path}`),
  )
  const asks = (url: string) =>
    judgeRequest({ method: 'GET', url, kind: 'fetch', body: '' }, PAGE, {
      isFilling: false,
      isTyped: false,
    }) !== HARMLESS
  const asking = addresses.filter(asks)
  expect(asking.length).toBeGreaterThan(addresses.length / 2)
  expect(asking.filter(url => !mayAct(url, false, ACTING, wordsOf))).toEqual([])
})

import { expect, it } from 'vitest'
import { HARMLESS, verdictOf } from '../consequence/verdict.ts'
import { judgeSent } from './judgeSent.ts'

const SITE = 'https://a.example/index.php?route='
const TOKEN = 'token=43492c54685e436a23457969744e2d55'

it.each([
  ['', HARMLESS, true],
  ['&reset=1', HARMLESS, false],
  ['', verdictOf('delete'), false],
])(
  'follows a link without a question where code asks for it with a token, and tells no more: “%s”',
  (more, verdict, isFree) => {
    const link = `${SITE}/table/structure&table=members`
    const page = { kind: 'page', url: 'https://a.example/', title: null, httpStatus: null } as const
    const press = { trust: 'open', page, links: new Map([[link, verdict]]) } as const
    const url = `${link}${more}&ajax_request=true&_nocache=1798868799191439710&${TOKEN}`
    const request = { method: 'GET', kind: 'xhr', url, body: '' }
    const judged = judgeSent(press, request, { isTyped: false, entered: [], isAsked: true })
    expect(judged === HARMLESS).toBe(isFree)
  },
)

import { expect, it } from 'vitest'
import { type ConsequenceVerdict, HARMLESS, OPEN, verdictOf } from '../consequence/verdict.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { judgeSent } from './judgeSent.ts'
import type { Press } from './Press.ts'

const SITE = 'https://a.example/index.php?route='
const ACTION = browserDraft('input', 'Click it', [])
const TOKEN = 'token=43492c54685e436a23457969744e2d55'

it.each([
  ['/table/change&table=members', HARMLESS, true],
  ['/recent-table&no_debug=true', HARMLESS, true],
  ['/table/change&table=members&reset=1', HARMLESS, false],
  ['/table/change&table=members', verdictOf('delete'), false],
])('judges what code fetches with a token for a link by that link: %s', (route, verdict, isFree) => {
  const link = `${SITE}/table/change&table=members`
  const page = { kind: 'page', url: 'https://a.example/', title: null, httpStatus: null } as const
  const press = { trust: 'open', page, links: new Map([[link, verdict]]) } as const
  const url = `${SITE}${route}&ajax_request=true&_nocache=1798868799191439710&${TOKEN}`
  const request = { method: 'GET', kind: 'xhr', url, body: '' }
  const judged = judgeSent(press, request, { isTyped: false, entered: [], isAsked: true })
  expect(judged === HARMLESS).toBe(isFree)
})

it('lets “Close” keep how a page is shown, unless something was written or ticked there', () => {
  const judge = (
    name: string,
    command: string,
    { isWrittenOn = false, ...more }: Partial<Press> & { isWrittenOn?: boolean } = {},
  ) => {
    const told = { id: '1', tool: 'browser_click', name, announced: HARMLESS, action: ACTION }
    const page = {
      kind: 'page',
      url: 'https://a.example/',
      title: null,
      httpStatus: null,
      isWrittenOn,
    } as const
    const request = { method: '', kind: 'message', url: '', body: `42/lamps,1["${command}",{"user":"mara"}]` }
    const press = { trust: 'open', page, told, ...more } as const
    return judgeSent(press, request, { isTyped: false, entered: [], isAsked: true }) === HARMLESS
  }
  expect(judge('Close', 'save-layout')).toBe(true)
  expect(judge('Garage', 'save-layout')).toBe(false)
  expect(judge('', 'save-layout', { leaves: true })).toBe(true)
  expect(judge('Close', 'save-order')).toBe(false)
  expect(judge('Close', 'save-layout', { isWrittenOn: true })).toBe(false)
  expect(judge('Close', 'save-layout', { hasTicked: true })).toBe(false)
})

it('asks about whatever “Change password” or the last word on a deletion has fetched, which may do that', () => {
  const page = { kind: 'page', url: 'https://a.example/', title: null, httpStatus: null } as const
  const judge = (name: string, announced: ConsequenceVerdict) => {
    const told = { id: '1', tool: 'browser_click', name, announced, action: ACTION }
    const request = { method: 'GET', kind: 'xhr', url: 'https://a.example/cgi/newpass?user=7', body: '' }
    const sent = { isTyped: false, entered: [], isAsked: true }
    return judgeSent({ trust: 'open', page, told }, request, sent) === HARMLESS
  }
  expect(judge('Details', OPEN)).toBe(true)
  expect(judge('Change password', { ...verdictOf('security'), isOpen: true })).toBe(false)
  expect(judge('Delete', { ...verdictOf('delete'), isOpen: true })).toBe(true)
  expect(judge('Delete', { ...verdictOf('delete'), isOpen: true, isLastWord: true })).toBe(false)
})

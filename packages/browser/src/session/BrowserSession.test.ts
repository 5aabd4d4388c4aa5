import type { ToolInput } from '@velmora/core/tools'
import { expect, it } from 'vitest'
import { UNSEEN } from './ariaSnapshot.ts'
import { BrowserSession } from './BrowserSession.ts'
import { enclosingAction } from './surroundings.ts'

const PAGE = '### Page\n- Page URL: https://shop.example/\n- Page Title: Shop'
const SNAPSHOT = '### Snapshot\n```yaml\n- button "Buy" [ref=e1]\n```'
const CONFIRM =
  '### Modal state\n- ["confirm" dialog with message "Sure?"]: can be handled by browser_handle_dialog'

type Answer = readonly [tool: string, text: string, input?: ToolInput]

/** A session that has read a page with one button, and then these answers. */
function after(...answers: readonly Answer[]) {
  const session = new BrowserSession()
  const first: Answer = ['browser_snapshot', `${PAGE}\n${SNAPSHOT}`]
  for (const [tool, text, input = {}] of [first, ...answers]) {
    const isError = text.startsWith('### Error')
    session.apply(tool, { content: [{ type: 'text', text }], isError }, input)
  }
  const page = session.page()
  return { page: page.kind === 'page' ? page.url : page.kind, elements: session.elementCount(), session }
}

const SHOP = 'https://shop.example/'
const other = PAGE.replace('/\n', '/other\n')

it.each<[string, Answer, string, number]>([
  ['an answer without a report changes nothing', ['browser_click', ''], SHOP, 1],
  ['the same address keeps the elements', ['browser_navigate', PAGE], SHOP, 1],
  ['another address forgets them', ['browser_navigate', other], `${SHOP}other`, 0],
  ['a failure that reports a page is not believed', ['browser_click', `### Error\n${PAGE}`], 'unknown', 0],
  ['any other failure changes nothing', ['browser_click', '### Error\nNo.'], SHOP, 1],
  ['two pages are none', ['browser_click', `${PAGE}\n${PAGE}`], 'unknown', 0],
  ['an address that is none', ['browser_click', '### Page\n- Page URL: nowhere'], 'unknown', 0],
  ['an error page of the browser', ['browser_click', '### Page\n- Page URL: chrome-error://x/'], 'blank', 0],
  ['the console can say what it likes', ['browser_console_messages', other], SHOP, 1],
  ['a dialog can’t report a page', ['browser_click', `${CONFIRM}\n${other}`], SHOP, 1],
  ['nor a snapshot', ['browser_snapshot', `${CONFIRM}\n${SNAPSHOT}`], SHOP, 0],
])('%s', (_, answer, page, elements) => {
  expect(after(answer)).toMatchObject({ page, elements })
})

it('knows what a part of the page belongs to', () => {
  const snapshot = (yaml: string, ref = ''): Answer => [
    'browser_snapshot',
    `### Snapshot\n\`\`\`yaml\n${yaml}\n\`\`\``,
    ref ? { ref } : {},
  ]
  const image = '- img "Bin" [ref=e3]'
  const whole = snapshot(`- button "Delete" [ref=e2]:\n  ${image}`)
  const around = (...answers: readonly Answer[]) => {
    const element = after(...answers).session.element('e3')
    return element && enclosingAction(element)
  }
  expect(around(whole, snapshot(image, 'e3'), snapshot(image, 'e3'))).toMatchObject({ name: 'Delete' })
  expect(around(snapshot(image, 'e3'))).toBe(UNSEEN)
  expect(around(whole, ['browser_navigate', other], snapshot(image, 'e3'))).toBe(UNSEEN)
})

it('follows the tabs', () => {
  const tabs = (action: string, line: string) => after(['browser_tabs', `### Result\n${line}`, { action }])
  const line = '- 0: [A](https://a.example/)\n- 1: (current) [Shop](https://shop.example/) [crashed]'
  expect(tabs('list', line)).toMatchObject({ page: SHOP, elements: 1 })
  expect(tabs('select', line)).toMatchObject({ page: SHOP, elements: 0 })
  expect(tabs('list', line).session.tabUrl(0)).toBe('https://a.example/')
  expect(tabs('list', '- 0: [A](https://a.example/)')).toMatchObject({ page: SHOP, elements: 1 })
  expect(tabs('close', '- 0: [A](https://a.example/)')).toMatchObject({ page: 'unknown' })
  expect(tabs('close', 'No open tabs. Open one.')).toMatchObject({ page: 'blank' })
})

it('takes a dialog for harmless only if it is a plain message and nothing else is open', () => {
  const alert = CONFIRM.replace('"confirm"', '"alert"')
  const modal = (text: string) => after(['browser_click', text]).session.modalState()
  expect(modal(alert)).toMatchObject({ alertOnly: true, dialog: { type: 'alert', message: 'Sure?' } })
  expect(modal(CONFIRM)?.alertOnly).toBe(false)
  expect(modal(`${alert}\n- [File chooser]: can be handled`)).toMatchObject({
    alertOnly: false,
    fileChooser: true,
  })
  expect(
    after(['browser_click', alert], ['browser_click', '### Error\nNo.']).session.modalState(),
  ).not.toBeNull()
  expect(after(['browser_click', alert], ['browser_click', '']).session.modalState()).toBeNull()
  expect(after(['browser_console_messages', alert]).session.modalState()).toBeNull()
})

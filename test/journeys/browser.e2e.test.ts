import { startLocalSite } from '@velmora/browser/testing'
import { expect, onTestFinished } from 'vitest'
import { call, finish, test } from './journey.ts'

test('a task orders in a shop only once the user agrees, and shows the page that confirms it', async ({
  start,
}) => {
  const site = await startLocalSite()
  onTestFinished(() => site.close())
  let seen = () => ''
  /** Finds an element in the newest snapshot that shows it, as a model would. */
  const ref = (shown: string) => {
    const found = [...seen().matchAll(new RegExp(`${shown}.*?\\[ref=(\\w+)\\]`, 'g'))]
    return found.at(-1)?.[1] ?? ''
  }
  const read = call('browser_snapshot', {})
  const { person, service } = await start({
    user: 'with a key',
    model: [
      call('browser_navigate', { url: site.origin }),
      read,
      () => call('browser_type', { ref: ref('searchbox'), text: 'blue shoes', submit: true }),
      read,
      () => call('browser_click', { ref: ref('Blue shoes') }),
      read,
      () =>
        call('browser_fill_form', {
          fields: [
            { ref: ref('textbox ..Name'), type: 'textbox', value: 'Ann' },
            { ref: ref('Deliver on'), type: 'textbox', value: '2027-01-15' },
          ],
        }),
      call('browser_take_screenshot', {}),
      () => call('browser_click', { ref: ref('Place order') }),
      read,
      callIds =>
        finish('The blue shoes are ordered.', [
          { criterion: 'Blue shoes ordered', call_ids: callIds.slice(-1), explanation: 'Order 4711.' },
        ]),
    ],
  })
  seen = () => JSON.stringify(service.requests.at(-1)?.messages)
  await person.sees('What should Velmora do?')
  await person.types('Order the blue shoes\n')
  await person.sees('Open http://127.0.0.1')
  await person.press('Approve once')
  // Each wait has its own limit, and a browser takes long to start on a busy computer.
  await person.sees('Read the page')
  await person.sees('Fill 2 form fields')
  await person.sees('Click button "Place order"', 'spends money or commits to a purchase')
  await person.sees('Deliver on', '2027-01-15')
  await person.press('Enlarge the page')
  await person.press('Close the page')
  expect(site.received).toEqual([])
  await person.press('Enlarge the screenshot')
  await person.press('Close the screenshot')
  await person.press('Approve once')
  await person.sees('Verified', 'Blue shoes ordered', 'Order 4711.')
  expect(site.received).toEqual(['/confirmation name=Ann&date=2027-01-15&country=Greece'])
  expect(service.refusals).toEqual([])
})

test('before a task ends, the user decides about what its page sends only a while after a click', async ({
  start,
}) => {
  const site = await startLocalSite()
  onTestFinished(() => site.close())
  let seen = () => ''
  const ref = (shown: string) => new RegExp(`${shown}.*?\\[ref=(\\w+)\\]`).exec(seen())?.[1] ?? ''
  const { person, service } = await start({
    user: 'with a key',
    model: [
      call('browser_navigate', { url: `${site.origin}/hives` }),
      call('browser_snapshot', {}),
      () => call('browser_click', { ref: ref('Winter') }),
      () => finish('The hives are ready for winter.', []),
    ],
  })
  seen = () => JSON.stringify(service.requests.at(-1)?.messages)
  await person.sees('What should Velmora do?')
  await person.types('Prepare the hives for winter\n')
  await person.sees('Open http://127.0.0.1')
  await person.press('Approve once')
  await person.sees('Click button "Winter"', 'An earlier step causes this only now')
  expect(site.received).toEqual([])
  await person.press('Approve once')
  await person.sees('The hives are ready for winter.')
  expect(site.received).toEqual(['/late '])
})

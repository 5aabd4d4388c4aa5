import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'
import type { Pages } from '../testing/localSite.ts'

// The real automation server and the real browser, on a site that has signed the user out meanwhile.

const WAYS = '<nav><a href="/jars">Jars</a> <a href="/hives">Hives</a> <a href="/fairs">Fairs</a></nav>'
const send = (path: string, then: string) => `fetch('${path}', { method: 'POST' }).then(() => { ${then} })`

const PAGES: Pages = {
  '/jars': () => [
    'Jars',
    `${WAYS}<form method="post" action="/sold"><button>Mark 7 as sold</button></form>
     <form method="post" action="/sold/login"><button>Mark 8 as sold</button></form>
     <button onclick="${send('/gone', 'login.hidden = false')}">Empty shelf 3</button>
     <form method="post" action="/members"><button>Let Ann in</button></form>
     <dialog-box id="login" role="dialog" hidden><input type="password" aria-label="Password"><button>Log in</button></dialog-box>`,
  ],
  '/shelf': () => [
    'Shelf',
    `<button onclick="fetch('/broken', { method: 'POST' })">Row 5</button>
     <form method="post" action="/broken"><button>Delete the shelf</button></form>`,
  ],
  '/mail': () => [
    'Mail',
    `<p role="status">Draft kept</p><p role="alert"></p>
     <button onclick="${send('/sent', "document.querySelector('[role=alert]').textContent = 'Your session has expired.'")}">Send</button>`,
  ],
  '/menu': () => [
    'Boats',
    `<button onclick="menu.hidden = false">More</button>
     <div id="menu" role="menu" hidden><button role="menuitem" onclick="menu.hidden = true; box.hidden = false">Rename</button></div>
     <div id="box" role="dialog" hidden>New name <input aria-label="Name"><button onclick="box.hidden = true">Cancel</button></div>`,
  ],
  '/sold': () => [
    'Welcome',
    '<form>Name <input name="name"> Password <input type="password"><button>Enter</button></form>',
  ],
  '/sold/login': () => [
    'Welcome',
    '<form><input name="email" aria-label="Email"><button>Go on</button></form>',
  ],
  '/members': () => [
    'Ann',
    `${WAYS}<form>Name <input name="name" value="Ann"> Password <input type="password"><button>Save</button></form>`,
  ],
}

test.each([
  ['Mark 7 as sold', false],
  ['Mark 8 as sold', false],
  ['Empty shelf 3', false],
  ['Let Ann in', true],
])('tells that the site asks to sign in, in place of doing what was agreed to: %s', async (name, isDone) => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/jars')
  await reads()
  const { approve } = await (await step('click', { ref: ref(`button "${name}"`) })).again()
  const result = await approve()
  expect(result).toMatchObject(isDone ? { ok: true } : { ok: false, sideEffect: 'unknown', untrusted: false })
  expect(result.error ?? '').toMatch(isDone ? /^$/ : /asking to sign in, so it may not have been done/)
})

test.each(['Row 5', 'Delete the shelf'])(
  'tells with which error a site answered what was agreed to: %s',
  async name => {
    const { ask, opens, reads, ref } = await browse({}, PAGES)
    await opens('/shelf')
    await reads()
    const { approve } = await ask('click', { ref: ref(`button "${name}"`) })
    expect(await approve()).toMatchObject({
      ok: false,
      sideEffect: 'unknown',
      error: expect.stringContaining('HTTP 500'),
    })
  },
)

test('tells what the page says once something was done that was agreed to, and not what it had said before', async () => {
  const { ask, opens, reads, ref } = await browse({}, PAGES)
  await opens('/mail')
  await reads()
  const { approve } = await ask('click', { ref: ref('button "Send"') })
  const { data, content } = await approve()
  expect(data).toMatchObject({ said: 'Your session has expired.' })
  const text = expect.stringMatching(
    /^### The page now shows .*\n```yaml\n- alert \[ref=\w+\]: Your session has expired\.\n```$/,
  )
  expect(content.at(-1)).toEqual({ type: 'text', text })
})

test('gives the menu and the dialog that a step opened, so that the next one needs no look at the whole page', async () => {
  const { step, opens, reads, ref } = await browse({}, PAGES)
  await opens('/menu')
  await reads()
  const refIn = (text: string, name: string) => new RegExp(`"${name}" \\[ref=(\\w+)`).exec(text)?.[1]
  const menu = await step('click', { ref: ref('button "More"') })
  const dialog = await step('click', { ref: refIn(menu.text, 'Rename') })
  const closed = await step('click', { ref: refIn(dialog.text, 'Cancel') })
  expect(closed).toMatchObject({ ok: true, summary: expect.stringContaining('button "Cancel"') })
  expect(closed.text).not.toContain('now shows')
})

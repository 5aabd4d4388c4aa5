import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

test('hides a password that its page has made up also where it shows that once more', async () => {
  const account = `<form method="post"><label>User name <input name="user" value="ann"></label>
    <label>Password <input name="password" type="password" value="kNrTsFq7"></label>
    <div>Generate password: <button type="button">Generate</button> <input value="kNrTsFq7"></div><div>Room <input value="Hall 2"></div><button>Go</button></form>`
  const { ask, opens, reads, ref } = await browse({}, { '/account-new': () => ['New account', account] })
  await opens('/account-new')
  const text = await reads()
  expect(text).toContain('Hall 2')
  expect(text).not.toContain('kNrTsFq7')
  const { reads: told } = await ask('click', { ref: ref('button "Go"') })
  expect(told).toContain('Generate password: •••••• (8 characters, hidden)')
})

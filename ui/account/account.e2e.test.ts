import { expect } from 'vitest'
import type { AccountStatus, ApiKeyView } from '../../src/shared/bridge/index.ts'
import { SIGNED_OUT } from '../testing/account.ts'
import { mayReload } from '../testing/browser.ts'
import { test } from '../testing/test.ts'

const SECRET = 'vk_3fa1c88e07d94b5bb2a14c6f90aa51de'
const KEY: ApiKeyView = {
  id: 'key_1',
  name: 'My key',
  prefix: 'vk_3fa1',
  createdAt: '2026-06-15T09:41:00.000Z',
  lastUsedAt: null,
  revokedAt: null,
}

test('a new key is shown until it is saved, copied without a right to the clipboard, and gone once revoked', async ({
  open,
}) => {
  const revoked = { ...KEY, revokedAt: KEY.createdAt }
  const { page, bridge } = await open({
    route: { view: 'api' },
    answers: {
      listApiKeys: () => [{ ...revoked, id: 'key_0' }],
      createApiKey: () => ({ key: KEY, secret: SECRET }),
      revokeApiKey: () => [revoked],
    },
  })
  await page.getByText('No keys yet.').waitFor()
  bridge.answer({ listApiKeys: () => [KEY] })
  await page.getByLabel('Key name').fill('  ')
  await page.keyboard.press('Enter')
  await page.getByRole('tabpanel').getByText(SECRET).waitFor()
  expect(bridge.callsOf('createApiKey')).toEqual([['My key']])
  // Nobody can show it again.
  expect(await mayReload(page)).toBe(false)

  await page.getByRole('button', { name: 'Copy the key' }).click()
  await page.getByRole('button', { name: 'Copied' }).waitFor()
  await page.getByLabel('Key name').press('Control+v')
  expect(await page.getByLabel('Key name').inputValue()).toBe(SECRET)
  await page.clock.runFor(1600)
  await page.getByRole('button', { name: 'Copy the key' }).waitFor()

  await page.getByRole('button', { name: 'I’ve saved it' }).click()
  expect(await page.getByText(SECRET).count()).toBe(0)
  await page.getByRole('button', { name: 'Revoke' }).click()
  await page.getByText('No keys yet.').waitFor()
})

test('signing in goes on in the browser, and Enter then presses nothing new', async ({ open }) => {
  let account = SIGNED_OUT
  let signedIn = (_: AccountStatus) => {}
  const { page, bridge, send } = await open({
    route: { view: 'settings', section: 'model' },
    answers: {
      getAccountStatus: () => account,
      signIn: () => new Promise(resolve => (signedIn = resolve)),
    },
  })
  const card = page.getByRole('region', { name: 'Account', exact: true }).last()
  await card.getByRole('button', { name: 'Sign in' }).press('Enter')
  account = { ...SIGNED_OUT, state: 'signing_in' }
  await send({ type: 'account.changed' })
  await card.getByRole('button', { name: 'Cancel' }).waitFor()
  account = {
    ...SIGNED_OUT,
    state: 'signed_in',
    user: { email: `${'ana.maria'.repeat(8)}@example.com`, name: '', emailVerified: false },
  }
  signedIn(account)
  await card.getByText('Email not confirmed').waitFor()
  await page.keyboard.press('Enter')
  expect(bridge.callsOf('openAccountPage')).toEqual([])

  bridge.answer({ refreshAccount: () => account })
  await card.getByRole('button', { name: 'I’ve confirmed it' }).click()
  await card.getByText('Not confirmed yet.').waitFor()

  // Neither the address nor a path makes the card wider than the page.
  bridge.answer({
    refreshAccount: () => {
      throw new Error(`C:\\${'Documents\\'.repeat(20)} could not be read.`)
    },
  })
  await card.getByRole('button', { name: 'Refresh' }).click()
  await card.getByText('could not be read.').waitFor()
  expect(await page.locator('main').evaluate(main => main.scrollWidth - main.clientWidth)).toBe(0)
})

test('without an account service nothing offers to sign in, and each place says why', async ({ open }) => {
  const { page, go } = await open({
    answers: { getAccountStatus: () => ({ ...SIGNED_OUT, apiOrigin: '' }) },
  })
  for (const route of [
    { view: 'profile' },
    { view: 'api' },
    { view: 'models' },
    { view: 'settings', section: 'model' },
    { view: 'settings', section: 'devices' },
  ] as const) {
    await go(route)
    await page.getByText('Accounts aren’t available yet.').waitFor()
    const promises = page.getByText(/^sign in|not signed in|create an account|https?:/i)
    expect(await promises.allTextContents()).toEqual([])
  }
})

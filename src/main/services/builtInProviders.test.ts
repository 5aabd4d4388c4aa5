import { expect, test } from 'vitest'
import { buildProviders } from './builtInProviders.ts'

const log = { info: () => {}, warn: () => {}, error: () => {} }

test('a provider that cannot be built is shown with the reason', async () => {
  const build = () => {
    throw new Error('No program.')
  }
  const [made] = buildProviders(log, [{ id: 'browser', title: 'Web browser', build }])
  expect(made?.status()).toEqual({
    id: 'browser',
    title: 'Web browser',
    state: 'failed',
    detail: 'Could not be set up: No program.',
    toolCount: 0,
  })
})

import { expect, test } from 'vitest'
import type { ProviderState, ToolProvider } from './contract.ts'
import { SupervisedProvider } from './SupervisedProvider.ts'

const lines: string[] = []
const log = { info: () => {}, warn: (text: string) => lines.push(text), error: () => {} }

function provider(given: Partial<ToolProvider> & { state?: ProviderState }): ToolProvider {
  const { state = 'stopped', ...rest } = given
  const [id, title] = ['browser', 'Web browser']
  return {
    id,
    title,
    start: async () => {},
    stop: async () => {},
    status: () => ({ id, title, state, detail: '', toolCount: 3 }),
    list: () => [],
    execute: async () => ({ ok: true, content: [], sideEffect: 'none', untrusted: false }),
    ...rest,
  }
}
const failing = async () => {
  throw new Error(`No browser.\n\n${'x '.repeat(500)}`)
}

test('a start that fails shows as the reason, unless the provider works all the same', async () => {
  const shown = async (state: ProviderState) => {
    const supervised = new SupervisedProvider(provider({ state, start: failing }), log)
    await supervised.start()
    return supervised.status()
  }
  const failed = await shown('stopped')
  expect(failed).toMatchObject({ state: 'failed', toolCount: 3 })
  expect(failed.detail).toHaveLength(400)
  expect(failed.detail).toMatch(/^No browser\. x x/)
  expect(lines.at(-1)).toContain('provider browser failed to start: No browser.\n\n')
  expect(await shown('ready')).toMatchObject({ state: 'ready' })
  expect(await shown('unsupported')).toMatchObject({ state: 'unsupported' })
})

test('a start under way shows, and a provider that breaks lists nothing', () => {
  const slow = new SupervisedProvider(provider({ start: () => new Promise(() => {}) }), log)
  void slow.start()
  expect(slow.status()).toMatchObject({ state: 'starting', detail: 'Starting…' })

  const broken = () => {
    throw new Error('Out of order.')
  }
  const supervised = new SupervisedProvider(provider({ status: broken, list: broken }), log)
  expect(supervised.status()).toMatchObject({ state: 'failed', detail: 'Out of order.', toolCount: 0 })
  expect(supervised.list()).toEqual([])
})

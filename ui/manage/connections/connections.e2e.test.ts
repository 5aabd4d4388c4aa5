import { expect } from 'vitest'
import type { Connection, ConnectionInput } from '../../../src/shared/bridge/index.ts'
import { isFocused } from '../../testing/browser.ts'
import { CONNECTIONS, GITHUB, NOTION_PLAN, sampleConnection } from '../../testing/connections.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { test } from '../../testing/test.ts'

const route = { view: 'connections' } as const

test('Every state of the page reads well, also in the smallest window', async ({ open }) => {
  for (const [size, width, height] of [
    ['large', 1200, 800],
    ['small', 880, 600],
  ] as const) {
    const { page } = await open({ route, width, height, answers: { planConnection: () => NOTION_PLAN } })
    const faults: string[] = []
    const look = async (name: string) => faults.push(...(await lookAt(page, `connections-${name}-${size}`)))
    await page.getByRole('button', { name: 'Choose tools' }).click()
    await look('cards')
    await page.getByRole('button', { name: 'Connect a service' }).click()
    await page.getByRole('textbox', { name: 'Which app or service?' }).fill('Notion')
    await page.keyboard.press('Enter')
    await page.getByText('Ways to reach Notion').waitFor()
    await look('ways')
    await page.getByRole('button', { name: 'Set up' }).first().click()
    await page.getByLabel('Token', { exact: true }).fill('ntn_0123456789012345678901')
    await look('setup')
    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    await page.getByRole('article', { name: 'GitHub' }).getByRole('button', { name: 'Edit' }).click()
    await page.getByRole('button', { name: 'Add a setting' }).click()
    await page.getByLabel('Name of setting 1').fill('GITHUB_HOST')
    await page.getByRole('button', { name: 'Add a setting' }).click()
    await page.getByLabel('Hide setting 2').check()
    await look('edit')
    expect(faults).toEqual([])
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }
})

test('A service is looked up, set up and tested, and a test that fails to run is tried again', async ({
  open,
}) => {
  let connections: readonly Connection[] = []
  let tests = 0
  const id = sampleConnection('Notion', NOTION.config).id
  const save = ({ service, config }: ConnectionInput) => {
    const saved = sampleConnection(service, config, { id, status: 'requires_setup' })
    connections = [saved]
    return saved
  }
  const { page, bridge, send } = await open({
    route,
    answers: {
      listConnections: () => connections,
      planConnection: () => NOTION_PLAN,
      createConnection: save,
      updateConnection: (_id, patch) => save({ ...NOTION, ...patch, secret: '' }),
      testConnection: () => {
        if (tests++ === 0) throw new Error('That connection is busy.')
        return sampleConnection('Notion', NOTION.config, { detail: 'Test request succeeded.' })
      },
    },
  })
  await page.getByText('Nothing connected yet.').waitFor()
  await page.getByRole('button', { name: 'Connect a service' }).click()
  await page.keyboard.type('notion')
  await page.keyboard.press('Enter')
  await page
    .getByRole('button', { name: /^Set up/ })
    .first()
    .click()
  const name = page.getByLabel('Name', { exact: true })
  await expect.poll(() => name.evaluate(isFocused)).toBe(true)
  await page.getByLabel('Token', { exact: true }).fill('secret')
  await page.getByRole('button', { name: 'Save and test' }).click()
  await page.getByRole('alert').getByText('That connection is busy.').waitFor()
  await send({ type: 'connections.changed' })
  expect(await page.getByLabel('Token', { exact: true }).inputValue()).toBe('')
  await name.fill('My Notion')
  await name.press('Enter')
  await page.getByRole('region', { name: 'Connection tested' }).getByText('Test request succeeded.').waitFor()
  expect(bridge.callsOf('createConnection')).toEqual([[{ ...NOTION, secret: 'secret' }]])
  expect(bridge.callsOf('updateConnection')).toEqual([[id, { ...NOTION, service: 'My Notion' }]])
  expect(bridge.callsOf('testConnection')).toEqual([[id], [id]])

  const later = { detail: 'The token was refused.', updatedAt: new Date(Date.now() + 1000).toISOString() }
  connections = [sampleConnection('Notion', NOTION.config, { id, ...later })]
  await send({ type: 'connections.changed' })
  await page.getByRole('region', { name: 'Connection tested' }).getByText(later.detail).waitFor()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect
    .poll(() => page.getByRole('button', { name: 'Connect a service' }).evaluate(isFocused))
    .toBe(true)
})

const NOTION = { service: 'Notion', config: NOTION_PLAN.options[0]?.preset ?? GITHUB.config }

test('Quick ticks are all saved, each on top of what is stored', async ({ open }) => {
  let stored = GITHUB
  let answer = () => {}
  const answered = new Promise<void>(resolve => (answer = resolve))
  const { page, bridge, send } = await open({
    route,
    answers: {
      listConnections: () => [stored],
      setConnectionTools: async (_id, choices) => {
        await answered
        if (stored.config.method !== 'mcp') throw new Error('No server.')
        const tools = stored.config.tools.map(tool => ({
          ...tool,
          ...choices.find(({ mcpName }) => mcpName === tool.mcpName),
        }))
        stored = { ...stored, config: { ...stored.config, tools } }
        return stored
      },
    },
  })
  await page.getByRole('button', { name: 'Choose tools' }).click()
  const allowed = (tool: string) => page.getByRole('checkbox', { name: `Allowed: ${tool}` })
  await allowed('get_file_contents').focus()
  await page.keyboard.press('Space')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  await allowed('merge_pull_request').click()
  await allowed('list_issues').click()
  expect(await allowed('merge_pull_request').isChecked()).toBe(true)
  expect(await page.getByRole('checkbox', { name: 'Only reads: list_issues' }).isDisabled()).toBe(true)
  answer()
  await expect.poll(() => bridge.callsOf('setConnectionTools')).toHaveLength(2)
  await expect
    .poll(() =>
      stored.config.method === 'mcp'
        ? stored.config.tools.map(({ enabled, readOnly }) => [enabled, readOnly])
        : [],
    )
    .toEqual([
      [false, true],
      [true, false],
      [true, true],
      [true, false],
    ])
  await send({ type: 'connections.changed' })
  expect(await allowed('get_file_contents').isChecked()).toBe(true)
  // Some servers publish more tools than may be sent at once.
  expect(bridge.callsOf('setConnectionTools')).toMatchObject([
    [stored.id, { length: 1 }],
    [stored.id, { length: 3 }],
  ])
})

test('A card replaces its token, and asks before it removes the connection', async ({ open }) => {
  const { page, bridge } = await open({
    route,
    answers: {
      updateConnection: () => GITHUB,
      testConnection: () => GITHUB,
      deleteConnection: () => {
        throw new Error('That connection no longer exists.')
      },
    },
  })
  const card = page.getByRole('article', { name: 'GitHub' })
  await card
    .getByText(
      'agents given it may use 2 tools · token stored · tested Today 09:11 · its tools take about 1,200',
    )
    .waitFor()
  await card.getByRole('button', { name: 'Replace token' }).click()
  await page.keyboard.type('forgotten')
  await card.getByRole('button', { name: 'Replace token' }).click()
  await card.getByRole('button', { name: 'Replace token' }).click()
  await page.keyboard.type('new-token')
  await card.getByRole('button', { name: 'Save and test' }).click()
  await card.getByLabel('New token').waitFor({ state: 'detached' })
  expect(bridge.callsOf('updateConnection')).toEqual([[GITHUB.id, { secret: 'new-token' }]])
  await card.getByRole('button', { name: 'Remove' }).click()
  await card.getByRole('button', { name: 'Yes, remove' }).click()
  await card.getByRole('alert').getByText('That connection no longer exists.').waitFor()
  const outlook = page.getByRole('article', { name: CONNECTIONS[1]?.service ?? '' })
  expect(await outlook.getByRole('button').allTextContents()).toEqual(['Test', 'Edit', 'Remove'])
})

test('A connection is put right without typing all of it anew, and gets several settings', async ({
  open,
}) => {
  const { page, bridge } = await open({
    route,
    answers: { updateConnection: () => GITHUB, testConnection: () => GITHUB },
  })
  const card = page.getByRole('article', { name: 'GitHub' })
  await card.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel(/^Server program/).fill('/opt/github/server')
  for (const [index, name, value] of [
    [1, 'github_host', 'git.example'],
    [2, 'GITHUB_PASSWORD', 'a secret'],
  ] as const) {
    await page.getByRole('button', { name: 'Add a setting' }).click()
    await page.getByLabel(`Name of setting ${index}`).fill(name)
    await page.getByLabel(`Value of ${name.toUpperCase()}`).fill(value)
  }
  await page.getByLabel('Hide GITHUB_PASSWORD').check()
  expect(await page.getByLabel('Value of GITHUB_PASSWORD').getAttribute('type')).toBe('password')
  await page.getByRole('button', { name: 'Save and test' }).click()
  await card.getByRole('button', { name: 'Edit' }).waitFor()
  expect(bridge.callsOf('updateConnection')).toMatchObject([
    [
      GITHUB.id,
      {
        service: 'GitHub',
        config: {
          command: '/opt/github/server',
          variables: [{ name: 'GITHUB_HOST', value: 'git.example' }, { name: 'GITHUB_PASSWORD' }],
        },
        secretVariables: { GITHUB_PASSWORD: 'a secret' },
      },
    ],
  ])
})

test('A server that waits for a sign-in says so, and can be asked to open its page again', async ({
  open,
}) => {
  const detail = 'GitHub waits for you to sign in: finish in the page that it has opened in your browser.'
  let connection = GITHUB
  const { page, bridge, send } = await open({
    route,
    answers: { listConnections: () => [connection], testConnection: () => new Promise(() => {}) },
  })
  const card = page.getByRole('article', { name: 'GitHub' })
  await card.getByRole('button', { name: 'Test' }).click()
  await card.getByRole('button', { name: 'Testing…' }).waitFor()
  connection = { ...GITHUB, trouble: { kind: 'server', detail, needsSignIn: true } }
  await send({ type: 'connections.changed' })
  await card.getByText(detail).waitFor()
  await card.getByRole('button', { name: 'Sign in' }).click()
  await expect.poll(() => bridge.callsOf('testConnection')).toHaveLength(2)
  await card.getByRole('button', { name: 'Remove' }).click()
  await card.getByRole('button', { name: 'Yes, remove' }).click()
  expect(bridge.callsOf('deleteConnection')).toEqual([[GITHUB.id]])
})

test('A card tells when its server no longer starts', async ({ open }) => {
  const { page, send } = await open({ route })
  const card = page.getByRole('article', { name: 'GitHub' })
  await card.getByText('Connected').waitFor()
  const detail = 'The program exited with code 1.'
  const status = { id: `conn-${GITHUB.id}`, title: 'GitHub', state: 'failed', detail, toolCount: 0 } as const
  await send({ type: 'app.providers', statuses: [status] })
  await card.getByText('Temporarily unavailable').waitFor()
  await card.getByText(detail).waitFor()
  expect(await card.getByText('Connected').count()).toBe(0)
})

test('The token’s variable turns into capitals where it is typed', async ({ open }) => {
  const preset = { method: 'mcp', command: '', args: [], secretEnv: null, tools: [] } as const
  const way = {
    method: 'mcp',
    title: 'A server',
    what: '',
    needs: [],
    status: 'requires_setup',
    preset,
  } as const
  const { page, bridge } = await open({
    route,
    answers: {
      planConnection: () => ({ ...NOTION_PLAN, options: [way] }),
      chooseProgram: () => '/usr/bin/server',
    },
  })
  await page.getByRole('button', { name: 'Connect a service' }).click()
  await page.keyboard.type('x')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^Set up/ }).click()
  await page.getByRole('button', { name: 'Choose…' }).click()
  await expect.poll(() => page.getByLabel(/^Server program/).inputValue()).toBe('/usr/bin/server')
  const variable = page.getByLabel(/^Token goes to the server as/)
  await variable.fill('AB')
  await variable.press('Home')
  await page.keyboard.type('xy')
  expect(await variable.inputValue()).toBe('XYAB')
  await page.getByLabel('Token', { exact: true }).fill('typed too early')
  await variable.fill('')
  await page.getByRole('button', { name: 'Save and test' }).click()
  await expect.poll(() => bridge.callsOf('createConnection')).toHaveLength(1)
  expect(JSON.stringify(bridge.callsOf('createConnection'))).not.toContain('typed too early')
})

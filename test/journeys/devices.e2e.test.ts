import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { installRealModel, llamaServer } from '@velmora/models/testing'
import { Phone, startPushService, startRelay } from '@velmora/remote-host/testing'
import { expect, vi } from 'vitest'
import { startAccountService, type TestAccountService } from '../../src/main/testing/accountService.ts'
import type { Desktop } from '../support/desktop.ts'
import { startKeyring } from '../support/keyring.ts'
import { PATIENCE } from '../support/patience.ts'
import { aiFolder, call, finish, test } from './journey.ts'

test('a phone is paired by its code, has a file deleted with the PIN, and is shut out again', async ({
  desktop,
  start,
}) => {
  await startKeyring(desktop)
  const relay = await startRelay()
  const push = await startPushService()
  const draft = join(desktop.home, 'draft.txt')
  writeFileSync(draft, 'Old.')
  const { person } = await start({
    user: 'with a key',
    model: [call('files_delete', { path: draft }), finish('It is gone.')],
    env: { VELMORA_PUSH_TEST_ORIGIN: push.origin },
  })
  await person.sees('What should Velmora do?')
  await person.press('Settings')
  await person.press('Devices')
  await person.sees('Off — no relay set', 'No devices paired.')
  await person.types(`${relay.url}\n`, 'Relay')
  await person.sees('Online')
  await person.press('Set a PIN')
  await person.types('2580\n')
  await person.sees('Change PIN')

  await person.press('Pair a device')
  await person.sees('Valid in 5 min')
  const phone = new Phone('phone.1', relay)
  phone.pair(clipboard(desktop))
  // “Reject” has the focus: a hasty Enter lets nobody in.
  await person.answers('Pair a device with Velmora', 'shift+Tab', 'space')
  await vi.waitFor(
    () => expect(phone.frames.at(-1)).toMatchObject({ kind: 'pair_result', ok: true }),
    PATIENCE,
  )
  await person.sees('My phone', 'paired with a code Today')

  phone.connect()
  await vi.waitFor(() => expect(phone.messages).toHaveLength(1), PATIENCE)
  expect(await phone.ask({ type: 'subscribe' })).toMatchObject({ ok: true, data: { tasks: [] } })
  const wanted = { subscription: push.subscription, topics: ['approvals', 'outcomes'], details: true }
  expect(await phone.ask({ type: 'push_subscribe', ...wanted })).toMatchObject({ ok: true })
  await phone.ask({ type: 'create_task', intent: 'Delete my draft' })
  const asked = { kind: 'approval', title: 'Approval needed', approvalId: expect.any(String) }
  await vi.waitFor(() => expect(push.received).toMatchObject([asked]), PATIENCE)

  const { data } = await phone.ask({ type: 'subscribe' })
  const { approvals } = data as { readonly approvals: readonly { readonly id: string }[] }
  const approve = { type: 'approve', approvalId: approvals[0]?.id }
  expect(await phone.ask(approve)).toMatchObject({ code: 'step_up_required' })
  expect(await phone.ask({ ...approve, stepUp: { kind: 'pin', value: '2580' } })).toMatchObject({ ok: true })
  await vi.waitFor(() => expect(push.received.at(-1)).toMatchObject({ kind: 'finished' }), PATIENCE)
  expect(existsSync(draft)).toBe(false)

  await person.press('Revoke access')
  await person.press('Yes, revoke access')
  await person.sees('Access revoked')
  await vi.waitFor(() => expect(phone.frames.at(-1)).toMatchObject({ kind: 'revoked' }), PATIENCE)
})

test('signed in, a device of the account needs no code, and loses its access also while Velmora is closed', async ({
  desktop,
  shell,
  start,
}) => {
  await startKeyring(desktop)
  const relay = await startRelay()
  const service = await startAccountService()
  service.relayUrl = relay.url
  const begin = { user: 'with a key', model: [], env: accountAt(service, desktop) } as const
  const { person } = await start(begin)
  await person.sees('What should Velmora do?')
  await person.press('Settings')
  await person.press('Account and AI')
  await person.press('Sign in')
  await person.sees('ada@example.com', 'Signed in')
  await expect.poll(() => service.landed).toBe('signed-in')

  await person.press('Devices')
  await person.sees('Remote control', 'Online')
  await shell.pressInTray('Pair a device…')
  await person.answers('Velmora', 'Return')
  expect(JSON.parse(Buffer.from(clipboard(desktop), 'base64url').toString())).toMatchObject({
    relayUrl: relay.url,
  })

  const tablet = new Phone('tablet', relay)
  const hostId = [...service.devices.values()][0]?.relayId
  const connect = () => tablet.connect(hostId, service.certify(tablet))
  connect()
  await vi.waitFor(() => expect(tablet.frames.at(-1)).toMatchObject({ kind: 'approval_required' }), PATIENCE)
  await person.answers('Allow a device on this computer')
  await person.sees('wants to control this computer')
  await person.press('Allow')
  await person.sees('Phone', 'signed in to your account')
  connect()
  await vi.waitFor(() => expect(tablet.messages).toHaveLength(1), PATIENCE)

  await person.quits()
  service.remove('tablet')
  const { person: returned } = await start(begin)
  await returned.press('Settings')
  await returned.press('Devices')
  await returned.sees('Access revoked')
  await returned.press('Account and AI')
  await returned.press('Sign out')
  await returned.sees('Not signed in')
  await vi.waitFor(() => expect(relay.hosts()).toBe(0), PATIENCE)
})

test.skipIf(!llamaServer)('another device asks the model of this computer', async ({ desktop, start }) => {
  await startKeyring(desktop)
  installRealModel(aiFolder(desktop), 'chat')
  const service = await startAccountService()
  const { gateway } = service
  const { person } = await start({ user: 'without a model', model: [], env: accountAt(service, desktop) })
  await person.sees('on this computer')
  await person.press('Settings')
  await person.press('Devices')
  await person.press('Accept requests from my other devices')
  await person.sees('Not serving yet: Sign in to your Velmora account')
  await person.press('Sign in')
  await person.sees('Not signed in', 'Create an account')
  await person.press('Sign in')
  await person.sees('ada@example.com')
  await person.press('Devices')
  await vi.waitFor(() => expect(gateway.polls).toBeGreaterThan(0), PATIENCE)

  const models = gateway.hellos.at(-1)?.models as readonly { readonly id: string }[]
  const question = gateway.ask([{ role: 'user', content: 'Hello' }], { model: models[0]?.id ?? '' })
  await vi.waitFor(() => expect(question.final).toMatchObject({ status: 'completed' }), PATIENCE)
  expect(question.events[0]).toMatchObject({ t: 'delta', content: expect.any(String) })
  await person.sees('Serving your devices', 'Requests served')
  await person.press('Accept requests from my other devices')
  await person.sees('Your other devices cannot use this computer’s model.')
  expect(gateway.hellos.at(-1)).toMatchObject({ acceptsRemote: false })
})

function clipboard({ env }: Desktop): string {
  return execFileSync('xclip', ['-selection', 'clipboard', '-o'], { env, timeout: 30_000 }).toString()
}

/** The account service, and a browser whose user clicks on at once wherever its pages lead. */
function accountAt({ origin }: TestAccountService, { home, env }: Desktop): NodeJS.ProcessEnv {
  const folder = join(home, 'bin')
  mkdirSync(folder)
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexec curl --silent --location "$1"\n', { mode: 0o755 })
  return { VELMORA_API_ORIGIN: origin, PATH: `${folder}${delimiter}${env.PATH}` }
}

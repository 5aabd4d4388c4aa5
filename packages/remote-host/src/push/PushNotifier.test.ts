import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { SqliteStore } from '@velmora/core'
import { sampleAction, sampleApproval, sampleTask } from '@velmora/core/testing'
import type { EngineEvent, Task } from '@velmora/core/types'
import { generateVapidKeys } from '@velmora/protocol'
import { expect, onTestFinished, test } from 'vitest'
import { type DeviceRecord, StoreDeviceRegistry } from '../DeviceRegistry.ts'
import { noticeOf, noticeTexts } from './notices.ts'
import { OpenRequests } from './OpenRequests.ts'
import { PushNotifier } from './PushNotifier.ts'
import { DirectPushSender } from './PushSender.ts'

const approval = (id: string): EngineEvent => ({ type: 'approval.updated', approval: sampleApproval({ id }) })
const updated = (id: string, given: Partial<Task>): EngineEvent => ({
  type: 'task.updated',
  task: sampleTask(id, { title: 'Invoices', ...given }),
})

test('a notification names the task, and of what an agent handed on to another only what waits for the user', () => {
  const told = (kind: 'started' | 'finished' | 'failed' | 'blocked', given: Partial<Task>) => {
    const notice = noticeOf({ kind, task: sampleTask('a', { title: 'Invoices', ...given }) })
    return notice && `${noticeTexts(notice, 'Desk', false).title}: ${notice.detail}`
  }
  expect(told('failed', { stateReason: 'No disk.' })).toBe('Task could not be completed: Invoices — No disk.')
  expect(told('blocked', { stateReason: 'Out of money.' })).toBe(
    'Task is waiting for you: Invoices — Out of money.',
  )
  expect(told('blocked', { stateReason: 'Overloaded.', passingReason: 'overloaded' })).toBe(
    'Task paused: Invoices — Overloaded. The task will go on by itself.',
  )
  expect(told('finished', { parentId: 'b' })).toBeUndefined()
  expect(told('blocked', { parentId: 'b', stateReason: 'Out of money.' })).toMatch(/^Task is waiting for you/)
})

const PHONE: DeviceRecord = {
  id: 'phone',
  name: 'Phone',
  platform: 'ios',
  publicKey: '',
  permissions: ['view', 'approve'],
  pairedAt: '',
  lastSeenAt: null,
  expiresAt: null,
  revoked: false,
}
const BROWSER = {
  p256dh: 'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
  auth: 'BTBZMqHH6r4Tts7J_aSIgg',
}

/** A push service on loopback that answers with one status after the other. */
async function notifierOn(statuses: number[]) {
  const heard: string[] = []
  const service = createServer((request, answer) => {
    heard.push(`${request.headers.urgency} ${request.headers.ttl}`)
    answer.writeHead(statuses.shift() ?? 201).end('overloaded')
  })
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  const store = await SqliteStore.open(':memory:')
  onTestFinished(() => {
    service.close()
    store.close()
  })
  const registry = new StoreDeviceRegistry(store)
  const subscription = { endpoint: `${origin}/x`, keys: BROWSER }
  const since = '2026-01-01T00:00:00.000Z'
  const push = {
    subscription,
    topics: ['approvals'],
    details: false,
    since,
    lastSentAt: null,
    lastError: null,
  }
  registry.add({ ...PHONE, push: { ...push, topics: ['approvals'] } })
  // This computer has left that account.
  registry.add({
    ...PHONE,
    id: 'tablet',
    source: 'account',
    accountId: 'acc',
    push: { ...push, topics: ['approvals'] },
  })
  const keys = await generateVapidKeys()
  const sender = new DirectPushSender({ keys, subject: 'mailto:a@b.c', extraOrigins: [origin] })
  const account = { id: '' }
  const asked: boolean[] = []
  const notifier = new PushNotifier({
    registry,
    sender: () => sender,
    hostId: 'h',
    hostName: () => 'Desk',
    accountId: () => account.id,
    requests: new OpenRequests(),
    asked: all => asked.push(all),
  })
  return { notifier, registry, heard, account, asked }
}

test('a device is told what it asked for, and forgotten once its subscription is dead', async () => {
  const { notifier, registry, heard } = await notifierOn([201, 500, 410])
  notifier.handle(updated('a', { state: 'running' }))
  notifier.handle({ type: 'approval.updated', approval: sampleApproval({ action: sampleAction() }) })
  await expect.poll(() => registry.get('phone')?.push?.lastSentAt).toBeTruthy()
  expect(heard).toEqual(['high 3600'])
  expect(await notifier.sendTest('phone')).toMatchObject({ ok: false, status: 500 })
  expect(registry.get('phone')?.push?.lastError).toBe('push service answered 500: overloaded')
  expect(await notifier.sendTest('phone')).toMatchObject({ gone: true })
  expect(registry.get('phone')?.push).toBeNull()
  expect(await notifier.sendTest('phone')).toMatchObject({
    error: 'this device has not turned on notifications',
  })
  registry.update('phone', { notifications: false })
  expect(await notifier.sendTest('phone')).toMatchObject({
    error: 'notifications are turned off for this device',
  })
})

test('a push service that is overloaded for a while gets the request again, and once only', async () => {
  const { notifier, heard, asked } = await notifierOn([503])
  notifier.handle(approval('open'))
  await expect.poll(() => asked).toEqual([false])
  notifier.remind(() => true)
  await expect.poll(() => asked).toEqual([false, true])
  notifier.remind(() => true)
  expect((await notifier.sendTest('phone')).ok).toBe(true)
  expect(heard).toHaveLength(3)
})

test('a device that could not be told of a request is told later, if it still waits', async () => {
  const { notifier, registry, heard, account } = await notifierOn([])
  const told = (id: string) => registry.get(id)?.push?.lastSentAt
  for (const id of ['answered', 'open']) notifier.handle(approval(id))
  await expect.poll(() => heard).toHaveLength(2)
  await expect.poll(() => told('phone')).toBeTruthy()
  expect(told('tablet')).toBeNull()

  account.id = 'acc'
  notifier.remind(({ approvalId }) => approvalId === 'open')
  await expect.poll(() => told('tablet')).toBeTruthy()
  notifier.remind(() => true)
  expect((await notifier.sendTest('phone')).ok).toBe(true)
  expect(heard).toHaveLength(4)
})

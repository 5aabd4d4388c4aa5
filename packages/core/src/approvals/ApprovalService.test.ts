import { expect, it } from 'vitest'
import { SqliteStore } from '../store/SqliteStore.ts'
import { sampleAction } from '../testing/records.ts'
import { NOTE_LIMIT } from '../types/limits.ts'
import { ApprovalService } from './ApprovalService.ts'

const START = Date.parse('2026-01-01T00:00:00.000Z')
const local = { kind: 'local' } as const
const phone = { kind: 'remote', deviceId: 'phone' } as const

async function service() {
  let now = START
  const store = await SqliteStore.open(':memory:')
  const approvals = new ApprovalService(store, { now: () => new Date(now) })
  const request = (toolCallId: string, action = sampleAction()) =>
    approvals.request({ taskId: 't', toolCallId, action, preview: 'Do it', ttlMs: 1000 })
  const at = (ms: number) => {
    now = START + ms
  }
  return { store, approvals, request, at }
}

it('lets a new request replace only the open one of the same call', async () => {
  const { store, request } = await service()
  const first = request('a')
  request('b')
  request('a')
  expect(store.getApproval(first.id)?.state).toBe('superseded')
  expect(store.listApprovals({ states: ['pending'] }).map(({ toolCallId }) => toolCallId)).toEqual(['b', 'a'])
})

it('decides once, and keeps who decided and what they said', async () => {
  const { approvals, request } = await service()
  const { id } = request('a')
  const note = ` ${'x'.repeat(NOTE_LIMIT + 500)}`
  expect(approvals.decide(id, 'reject', phone, note)).toMatchObject({
    state: 'rejected',
    decidedBy: phone,
    decidedAt: '2026-01-01T00:00:00.000Z',
    note: 'x'.repeat(NOTE_LIMIT),
  })
  expect(() => approvals.decide(id, 'approve', local)).toThrow('Approval is already rejected.')
  expect(() => approvals.decide('gone', 'approve', local)).toThrow('Approval not found.')
  expect(approvals.decide(request('b').id, 'approve', local, '  ').note).toBeNull()
})

it('asks a device for step-up before it approves a consequential action', async () => {
  const { approvals, request } = await service()
  const { id } = request('a', sampleAction({ consequential: true }))
  expect(() => approvals.decide(id, 'approve', phone)).toThrow(
    expect.objectContaining({ code: 'step_up_required' }),
  )
  expect(approvals.decide(id, 'approve', { ...phone, stepUp: true }).state).toBe('approved')
})

it('expires a request at its last moment, whoever notices first', async () => {
  const { store, approvals, request, at } = await service()
  const decided = request('a')
  const noticed = request('b')
  at(999)
  expect(approvals.expireDue()).toEqual([])
  at(1000)
  expect(() => approvals.decide(decided.id, 'approve', phone)).toThrow('Approval has expired.')
  expect(store.getApproval(decided.id)?.state).toBe('expired')
  expect(approvals.expireDue()).toEqual([{ ...noticed, state: 'expired' }])
})

it('authorises one call to do exactly what was approved', async () => {
  const { approvals, request } = await service()
  const pending = request('a')
  const approved = approvals.decide(pending.id, 'approve', local)
  expect(ApprovalService.authorises(approved, 'a', sampleAction())).toBe(true)
  expect(ApprovalService.authorises(approved, 'b', sampleAction())).toBe(false)
  expect(ApprovalService.authorises(approved, 'a', sampleAction({ digest: 'changed' }))).toBe(false)
  expect(ApprovalService.authorises(pending, 'a', sampleAction())).toBe(false)
})

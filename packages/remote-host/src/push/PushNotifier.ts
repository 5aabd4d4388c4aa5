import { type EngineEvent, type NewsKind, type Task, TaskNews } from '@velmora/core'
import { defaultRedactor, messageOf } from '@velmora/ground'
import { encryptPushPayload, sha256, toBase64Url, utf8 } from '@velmora/protocol'
import type { DevicePush, DeviceRecord, StoreDeviceRegistry } from '../DeviceRegistry.ts'
import { type Notice, type NoticeKind, noticeOf, noticeTexts, PUSH_KIND_TOPIC } from './notices.ts'
import type { OpenRequests } from './OpenRequests.ts'
import { failed, type PushResult, type PushSender } from './PushSender.ts'

interface Collaborators {
  readonly registry: Pick<StoreDeviceRegistry, 'list' | 'get' | 'update'>
  readonly sender: () => PushSender | undefined
  readonly hostId: string
  readonly hostName: () => string
  /** The account that this computer belongs to: the devices of another one hear nothing. */
  readonly accountId?: () => string | undefined
  /** The choices of the task's agent; without it everything is allowed. */
  readonly allow?: (kind: NewsKind, taskId: string) => boolean
  readonly requests?: OpenRequests
  /** Hears whether all devices could be told that somebody waits for an answer: those left out are for `remind`. */
  readonly asked?: (all: boolean) => void
  readonly now?: () => number
  readonly log?: (message: string) => void
}

const HOUR_SECONDS = 3600

/** Tells paired devices, by their browsers' push services, what happens here. Those services can't read it. */
export class PushNotifier {
  readonly #with: Collaborators
  readonly #news = new TaskNews(news => {
    const notice = noticeOf(news)
    if (notice) this.#send(notice)
  })

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Remembers how tasks stand, so that only later changes are announced. */
  seed(tasks: readonly Task[]): void {
    this.#news.seed(tasks)
  }

  handle(event: EngineEvent): void {
    this.#news.handle(event)
  }

  stop(): void {
    this.#news.stop()
  }

  /** Tells of what still waits for an answer, now that devices can be reached which could not be before. */
  remind(isOpen: (notice: Notice) => boolean): void {
    for (const notice of this.#with.requests?.stillOpen(isOpen) ?? []) this.#send(notice)
  }

  async sendTest(deviceId: string): Promise<PushResult> {
    const sender = this.#sender()
    if (!sender) return failed('notifications are not set up on this computer')
    const device = this.#with.registry.get(deviceId)
    if (!device || !this.#wants(device, 'test'))
      return failed(
        device?.notifications === false
          ? 'notifications are turned off for this device'
          : 'this device has not turned on notifications',
      )
    const notice: Notice = { kind: 'test', tag: `test:${deviceId}`, detail: '', urgency: 'normal' }
    return this.#sendTo(device, device.push, notice, sender)
  }

  #send(notice: Notice): void {
    this.#deliver(notice).catch(error => this.#with.log?.(`push failed: ${messageOf(error)}`))
  }

  async #deliver(notice: Notice): Promise<void> {
    const { allow, registry, requests, asked } = this.#with
    const told = requests?.toldOf(notice)
    if (
      notice.kind !== 'test' &&
      notice.taskId !== undefined &&
      allow?.(notice.kind, notice.taskId) === false
    )
      return
    const sender = this.#sender()
    if (!sender) return
    const devices = registry
      .list()
      .filter(device => this.#wants(device, notice.kind))
      .filter(({ id }) => !told?.has(id))
    const results = devices.map(async device => {
      const { ok, gone } = await this.#sendTo(device, device.push, notice, sender)
      if (ok) told?.add(device.id)
      return ok || gone
    })
    const areDone = await Promise.all(results)
    if (told && areDone.length > 0) asked?.(areDone.every(Boolean))
  }

  /** One that can send. */
  #sender(): PushSender | undefined {
    const sender = this.#with.sender()
    return sender?.applicationServerKey() ? sender : undefined
  }

  #wants(device: DeviceRecord, kind: NoticeKind): device is DeviceRecord & { readonly push: DevicePush } {
    const { revoked, notifications, push, expiresAt, permissions, source, accountId } = device
    if (revoked || notifications === false || !push || !permissions.includes('view')) return false
    if (source === 'account' && accountId !== this.#with.accountId?.()) return false
    if (expiresAt !== null && Date.parse(expiresAt) <= this.#now()) return false
    if (kind === 'test') return true
    const topic = PUSH_KIND_TOPIC[kind]
    return push.topics.includes(topic) && (topic !== 'approvals' || permissions.includes('approve'))
  }

  async #sendTo(
    { id, name }: DeviceRecord,
    { subscription, details }: DevicePush,
    notice: Notice,
    sender: PushSender,
  ): Promise<PushResult> {
    const { hostId, hostName, log } = this.#with
    const { kind, tag, taskId, approvalId, urgency } = notice
    const host = hostName()
    const texts = noticeTexts({ ...notice, detail: defaultRedactor.redact(notice.detail) }, host, details)
    // Devices know of no more kinds. The words tell them apart.
    const known = kind === 'undone' || kind === 'answered' ? 'finished' : kind
    const payload = {
      v: 1,
      kind: known,
      hostId,
      hostName: host,
      ...texts,
      tag,
      at: this.#now(),
      taskId,
      approvalId,
    }
    const body = await encryptPushPayload(subscription.keys, utf8(JSON.stringify(payload)))
    const needsAnswer = kind === 'approval' || kind === 'question'
    const result = await sender.send({
      endpoint: subscription.endpoint,
      body,
      ttlSeconds: needsAnswer ? HOUR_SECONDS : 6 * HOUR_SECONDS,
      urgency,
      topic: toBase64Url((await sha256(utf8(tag))).subarray(0, 24)),
    })
    this.#recordOutcome(id, subscription.endpoint, result)
    if (!result.ok) log?.(`push to "${name}" failed: ${result.error}`)
    return result
  }

  /** Leaves a device alone that subscribed anew meanwhile. */
  #recordOutcome(deviceId: string, endpoint: string, { ok, gone, error }: PushResult): void {
    const { registry } = this.#with
    const push = registry.get(deviceId)?.push
    if (push?.subscription.endpoint !== endpoint) return
    if (!ok && gone) {
      registry.update(deviceId, { push: null })
      return
    }
    const lastSentAt = ok ? new Date(this.#now()).toISOString() : push.lastSentAt
    registry.update(deviceId, { push: { ...push, lastSentAt, lastError: ok ? null : (error ?? '') } })
  }

  #now(): number {
    return this.#with.now?.() ?? Date.now()
  }
}

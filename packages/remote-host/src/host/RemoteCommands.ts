import { ApprovalError } from '@velmora/core'
import {
  ANSWER_LIMIT,
  type Approval,
  CRITERIA_LIST,
  type Decider,
  REQUEST_LIMIT,
  type Task,
} from '@velmora/core/types'
import { defaultRedactor, isRecord, messageOf, textIn, textsIn } from '@velmora/ground'
import { oneOf, str, strArray } from '@velmora/ground/validate'
import {
  type CommandResult,
  type CommandType,
  importSigningPublicKeyRaw,
  type SignedCommand,
  validatePushSubscription,
  verifyKeyRotation,
} from '@velmora/protocol'
import type { StepUpProof, StepUpVerifier } from '../PinVerifier.ts'
import { PUSH_TOPICS } from '../push/notices.ts'
import type { PushNotifier } from '../push/PushNotifier.ts'
import { REMOVED } from './gate.ts'
import type { DeviceSession, HostContext } from './HostContext.ts'
import { type DevicePushState, pushState } from './pushState.ts'
import type { Presence, RemoteApi } from './RemoteApi.ts'

interface Collaborators {
  readonly host: HostContext
  readonly api: RemoteApi
  readonly notifier: PushNotifier
  readonly stepUp: StepUpVerifier
}

type Fields = SignedCommand['command']

/** What a device is shown first. */
interface HostSnapshot {
  readonly status: {
    readonly hostId: string
    readonly hostName: string
    readonly presence: Presence
    readonly lastSeenAt: string
    readonly version: string
  }
  /** Both as `RemoteViews` gives them. */
  readonly tasks: readonly unknown[]
  readonly approvals: readonly unknown[]
  readonly push: DevicePushState
}

const SNAPSHOT_TASKS = 50
const MINUTE_MS = 60_000
/** Each task that stops keeps it, and a device needs hardly any right to send one. */
const MAX_REASON = 200

/** Does what a device asks, with the engine's own operations, once the gate has let it pass. */
export class RemoteCommands {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  run(from: DeviceSession, type: CommandType, order: SignedCommand): CommandResult | Promise<CommandResult> {
    const { host, api } = this.#with
    const { command } = order
    try {
      if (type === 'create_task') {
        // In one commit: whoever asks again after a power cut gets the same task.
        return api.atomic(() => {
          const created = this.#task(this.#createTask(from.deviceId, command))
          host.orders.keep(order, created)
          return created
        })
      }
      const result = this.#run(from, type, command)
      if (!(result instanceof Promise)) return this.#answered(type, order, result)
      const answer = result.catch(refusal).then(result => this.#answered(type, order, result))
      host.orders.follow(order, answer)
      return answer
    } catch (error) {
      return this.#answered(type, order, refusal(error))
    }
  }

  #answered(type: CommandType, order: SignedCommand, result: CommandResult): CommandResult {
    const { orders, options } = this.#with.host
    try {
      orders.keep(order, type === 'subscribe' ? undefined : result)
    } catch (error) {
      // It was done, whatever the disk says.
      options.log?.(`a device's order could not be noted: ${messageOf(error)}`)
    }
    return result
  }

  #run(
    from: DeviceSession,
    type: Exclude<CommandType, 'create_task'>,
    fields: Fields,
  ): CommandResult | Promise<CommandResult> {
    const { host, api } = this.#with
    const { deviceId } = from
    const taskId = textIn(fields, 'taskId')
    const by = host.registry.get(deviceId)?.name ?? deviceId
    switch (type) {
      case 'subscribe':
        from.subscribed = true
        return done(this.#snapshot(deviceId))
      case 'start_task':
        return this.#task(api.startTask(taskId))
      case 'pause_task':
        return this.#task(api.pauseTask(taskId))
      case 'resume_task':
        return this.#task(api.resumeTask(taskId))
      case 'cancel_task':
        return this.#task(api.cancelTask(taskId))
      case 'answer':
        return this.#task(
          api.answerClarification(taskId, str(fields.answer, 'The answer', { min: 0, max: ANSWER_LIMIT })),
        )
      case 'approve':
        return this.#approve(from, fields)
      case 'reject': {
        const note = textIn(fields, 'note')
        const decider = { kind: 'remote', deviceId } as const
        const approvalId = textIn(fields, 'approvalId')
        return this.#approval(api.decideApproval(approvalId, 'reject', decider, note ? { note } : {}))
      }
      case 'stop_all':
        api.stopAll(`remote: ${textIn(fields, 'reason').slice(0, MAX_REASON) || by}`, 'device')
        return done()
      case 'set_automation':
        if (typeof fields.enabled !== 'boolean') throw new Error('enabled must be true or false')
        api.setAutomationEnabled(fields.enabled, `remote: ${by}`, 'device')
        return done()
      case 'push_subscribe':
        return this.#subscribePush(deviceId, fields)
      case 'push_unsubscribe':
        host.registry.update(deviceId, { push: null })
        host.devicesChanged()
        return done({ push: pushState(host, deviceId) })
      case 'push_test':
        return this.#testPush(deviceId)
      case 'rotate_key':
        return this.#rotateKey(from, fields)
    }
  }

  #task(task: Task): CommandResult {
    return done({ task: this.#with.host.options.views.task(task) })
  }

  #approval(approval: Approval): CommandResult {
    return done({ approval: this.#with.host.options.views.approval(approval) })
  }

  #snapshot(deviceId: string): HostSnapshot {
    const { host, api } = this.#with
    const { identity, options } = host
    const { hostId, hostName } = identity
    return {
      status: {
        hostId,
        hostName,
        presence: options.presence(),
        lastSeenAt: host.nowIso(),
        version: '0.1.0',
      },
      tasks: api.listTasks({ limit: SNAPSHOT_TASKS }).map(options.views.task),
      approvals: api.listPendingApprovals().map(options.views.approval),
      push: pushState(host, deviceId),
    }
  }

  /** A device may ask for no more than the window itself. */
  #createTask(deviceId: string, fields: Fields): Task {
    const { autonomy, successCriteria, start } = fields
    return this.#with.api.createTask({
      intent: str(fields.intent, 'The request', { min: 0, max: REQUEST_LIMIT }),
      origin: { kind: 'remote', deviceId },
      start: start !== false,
      ...(successCriteria !== undefined && {
        successCriteria: strArray(successCriteria, 'Success criteria', ...CRITERIA_LIST),
      }),
      ...(autonomy !== undefined && { autonomy: oneOf(autonomy, 'The autonomy', ['suggest', 'guided']) }),
    })
  }

  /** Only a device that may approve consequential actions has its PIN looked at. */
  async #approve(from: DeviceSession, fields: Fields): Promise<CommandResult> {
    const { host, api, stepUp } = this.#with
    const { deviceId } = from
    const permissions = host.registry.get(deviceId)?.permissions ?? []
    const mayStepUp = permissions.includes('approve_consequential')
    const proven = mayStepUp && (await stepUp.verify(proofIn(fields)))
    if (!host.deviceOf(from)) return REMOVED.result
    const decider: Decider = { kind: 'remote', deviceId, stepUp: proven }
    try {
      return this.#approval(api.decideApproval(textIn(fields, 'approvalId'), 'approve', decider))
    } catch (error) {
      const left = stepUp.lockedUntil() - host.now()
      if (!mayStepUp || left <= 0 || !needsStepUp(error)) throw error
      const minutes = Math.max(1, Math.ceil(left / MINUTE_MS))
      return refused(
        `Too many wrong PINs. PIN approvals from devices are paused for ${minutes} min; you can still approve on the computer.`,
        'step_up_locked',
      )
    }
  }

  #subscribePush(deviceId: string, fields: Fields): CommandResult {
    const { host } = this.#with
    const { pushSender, pushExtraOrigins } = host.options
    if (!pushSender()?.applicationServerKey())
      return refused('notifications are not set up on the computer', 'push_unavailable')
    const subscription = validatePushSubscription(fields.subscription, pushExtraOrigins)
    const wanted = new Set(textsIn(fields, 'topics'))
    const topics = [...wanted].flatMap(topic => PUSH_TOPICS.find(known => known === topic) ?? [])
    const details = fields.details === true
    const since = host.nowIso()
    host.registry.update(deviceId, {
      push: { subscription, topics, details, since, lastSentAt: null, lastError: null },
    })
    host.devicesChanged()
    return done({ push: pushState(host, deviceId) })
  }

  async #testPush(deviceId: string): Promise<CommandResult> {
    const { host, notifier } = this.#with
    const { ok, error } = await notifier.sendTest(deviceId)
    host.devicesChanged()
    return ok ? done() : refused(error ?? 'the notification could not be sent', 'push_failed')
  }

  async #rotateKey(from: DeviceSession, fields: Fields): Promise<CommandResult> {
    const { host } = this.#with
    const { deviceId } = from
    const { hostId } = host
    const publicKey = textIn(fields, 'publicKey')
    const key = await importSigningPublicKeyRaw(publicKey).catch(() => null)
    if (!key) return refused('the new key is not valid', 'bad_key')
    if (host.registry.get(deviceId)?.publicKey === publicKey)
      return refused('the new key is the same as the current one', 'bad_key')
    if (!(await verifyKeyRotation(key, textIn(fields, 'proof'), { hostId, deviceId, publicKey })))
      return refused('the new key did not prove itself', 'bad_signature')
    if (!host.deviceOf(from)) return REMOVED.result
    host.registry.update(deviceId, { publicKey, keyRotatedAt: host.nowIso() })
    from.key = key
    from.publicKey = publicKey
    host.devicesChanged()
    return done()
  }
}

function proofIn({ stepUp }: Fields): StepUpProof | undefined {
  return isRecord(stepUp) ? { kind: textIn(stepUp, 'kind'), value: textIn(stepUp, 'value') } : undefined
}

/** What the engine or a check refuses goes back in its own words. */
function refusal(error: unknown): CommandResult {
  const message = defaultRedactor.redact(messageOf(error))
  return refused(message, needsStepUp(error) ? 'step_up_required' : 'rejected')
}

function needsStepUp(error: unknown): boolean {
  return error instanceof ApprovalError && error.code === 'step_up_required'
}

function done(data?: unknown): CommandResult {
  return data === undefined ? { ok: true } : { ok: true, data }
}

function refused(error: string, code: string): CommandResult {
  return { ok: false, error, code }
}

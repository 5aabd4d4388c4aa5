import type { EngineEvent } from '@velmora/core/types'
import { messageOf, Queue, Retries, textIn } from '@velmora/ground'
import {
  buildPairingToken,
  type CommandResult,
  type DeviceHello,
  encodePairingToken,
  HELLO_SKEW_MS,
  isNear,
  type PairingToken,
  type PeerAddress,
  type SealedMessage,
} from '@velmora/protocol'
import type { StoreDeviceRegistry } from '../DeviceRegistry.ts'
import type { HostIdentity } from '../HostIdentity.ts'
import type { StepUpVerifier } from '../PinVerifier.ts'
import { PushNotifier } from '../push/PushNotifier.ts'
import type { PushResult } from '../push/PushSender.ts'
import type { RelayTransport } from '../relay/RelayTransport.ts'
import { AccountDevices } from './AccountDevices.ts'
import { answerHello, confirmHandshake } from './answerHello.ts'
import { DeviceAdmin } from './DeviceAdmin.ts'
import { passGate } from './gate.ts'
import { type DeviceSession, EXPIRED, HostContext } from './HostContext.ts'
import { pairDevice } from './pairDevice.ts'
import { type DevicePushState, pushState } from './pushState.ts'
import type { RemoteApi, RemoteServiceOptions } from './RemoteApi.ts'
import { RemoteCommands } from './RemoteCommands.ts'
import {
  deviceHelloIn,
  pairRequestIn,
  receivedEnvelope,
  sealedMessageIn,
  signedCommandIn,
} from './received.ts'

interface Collaborators {
  readonly api: RemoteApi
  readonly transport: RelayTransport
  readonly registry: StoreDeviceRegistry
  readonly identity: HostIdentity
  readonly options: RemoteServiceOptions
  /** Without it no device can approve anything consequential. */
  readonly stepUp?: StepUpVerifier
}

const SEEDED_TASKS = 200
/** How long a push service that didn't take a request is left alone. */
const REMINDERS = { firstMs: 30_000, longestMs: 1_800_000 }
const NO_STEP_UP: StepUpVerifier = { verify: async () => false, lockedUntil: () => 0 }

/**
 * Lets the user's devices see this computer's tasks and act on them, through a relay that can read nothing of it.
 *
 * Where to read on: `pairDevice` and `AccountDevices` let devices in, `answerHello` opens their channels, `gate` judges
 * each command and `RemoteCommands` does it.
 */
export class RemoteService {
  /** The owner's changes to the paired devices. */
  readonly admin: DeviceAdmin
  readonly #api: RemoteApi
  readonly #host: HostContext
  readonly #accountDevices: AccountDevices
  readonly #notifier: PushNotifier
  readonly #commands: RemoteCommands
  readonly #reminders = new Retries(() => this.#remind(), REMINDERS)
  /** One after another: of two that a device sends at once, the later counts. */
  readonly #hellos = new Queue()
  #unsubscribe = (): void => {}

  constructor({ api, transport, registry, identity, options, stepUp = NO_STEP_UP }: Collaborators) {
    this.#api = api
    this.#host = new HostContext({ transport, registry, identity, options })
    this.admin = new DeviceAdmin({
      registry,
      drop: (id, reason) => this.#host.drop(id, reason),
      changed: () => this.#host.devicesChanged(),
      now: () => this.#host.now(),
    })
    this.#accountDevices = new AccountDevices(this.#host)
    this.#notifier = new PushNotifier({
      registry,
      sender: options.pushSender,
      hostId: identity.hostId,
      hostName: () => identity.hostName,
      accountId: () => options.account?.accountId(),
      now: () => this.#host.now(),
      asked: all => {
        if (all) this.#reminders.succeed()
        else if (transport.connected) this.#reminders.fail()
      },
      ...(options.pushAllow && { allow: options.pushAllow }),
      ...(options.requests && { requests: options.requests }),
      ...(options.log && { log: options.log }),
    })
    this.#commands = new RemoteCommands({ host: this.#host, api, notifier: this.#notifier, stepUp })
  }

  /** Done once the relay has accepted this computer. A failure leaves nothing running. */
  async start(): Promise<void> {
    const { transport } = this.#host
    transport.onFrame(envelope => void this.#receive(envelope))
    transport.onControl(({ t, revocation }) => {
      if (t === 'revocation') void this.applyRevocation(revocation)
    })
    transport.onStatus(connected => {
      if (!connected) return
      this.sendPolicy()
      // What happened here while the relay was away reached nobody: who follows it has to ask anew.
      for (const channel of this.#following()) void this.#host.sayReady(channel).catch(() => {})
      this.#remind()
    })
    this.#notifier.seed(this.#api.listTasks({ limit: SEEDED_TASKS }))
    this.#unsubscribe = this.#api.subscribe(event => this.#onEvent(event))
    try {
      await transport.connect()
    } catch (error) {
      this.stop()
      throw error
    }
    this.sendPolicy()
  }

  stop(): void {
    this.#unsubscribe()
    this.#notifier.stop()
    this.#reminders.stop()
    this.#host.sessions.clear()
    this.#host.handshakes.clear()
    this.#host.transport.close()
  }

  /** Takes new devices for a while. An earlier code is worth nothing from then on. */
  startPairing(
    relayUrl: string,
    accountId: string,
    ttlMs?: number,
  ): { readonly token: PairingToken; readonly encoded: string } {
    const { hostId, publicKeyRaw: hostPublicKey } = this.#host.identity
    const token = buildPairingToken({
      relayUrl,
      hostId,
      accountId,
      hostPublicKey,
      now: this.#host.now(),
      ...(ttlMs !== undefined && { ttlMs }),
    })
    this.#host.pairingToken = token
    this.sendPolicy()
    return { token, encoded: encodePairingToken(token) }
  }

  cancelPairing(): void {
    this.#host.pairingToken = undefined
    this.sendPolicy()
  }

  sendPolicy(): void {
    this.#host.sendPolicy()
  }

  applyRevocation(statement: unknown): Promise<boolean> {
    return this.#accountDevices.applyRevocation(statement)
  }

  pushState(deviceId: string): DevicePushState {
    return pushState(this.#host, deviceId)
  }

  get notifierReady(): boolean {
    return Boolean(this.#host.options.pushSender()?.applicationServerKey())
  }

  async testNotification(id: string): Promise<PushResult> {
    const result = await this.#notifier.sendTest(id)
    this.#host.devicesChanged()
    return result
  }

  #remind(): void {
    const approvals = new Set(this.#api.listPendingApprovals().map(({ id }) => id))
    const asking = new Set(this.#api.listTasks({ states: ['awaiting_clarification'] }).map(({ id }) => id))
    this.#notifier.remind(({ approvalId, taskId = '' }) =>
      approvalId === undefined ? asking.has(taskId) : approvals.has(approvalId),
    )
  }

  async #receive(value: unknown): Promise<void> {
    const envelope = receivedEnvelope(value)
    if (!envelope || envelope.to !== this.#host.hostId) return
    const { from, frame } = envelope
    try {
      if (frame.kind === 'pair_request') await pairDevice(this.#host, from, pairRequestIn(frame))
      if (frame.kind === 'device_hello') await this.#hellos.run(() => this.#hello(from, deviceHelloIn(frame)))
      if (frame.kind === 'device_confirm') await confirmHandshake(this.#host, from, textIn(frame, 'sig'))
      if (frame.kind === 'msg') await this.#command(from, sealedMessageIn(frame))
    } catch {
      this.#host.refuse(from, 'internal', 'internal error')
    }
  }

  async #hello(from: PeerAddress, hello: DeviceHello): Promise<void> {
    const host = this.#host
    if (from.id !== hello.deviceId) return host.refuse(from, 'handshake', 'handshake rejected')
    if (hello.cert !== undefined) return this.#accountDevices.hello(from, hello)
    const device = host.registry.get(hello.deviceId)
    const reason = host.whyNotLive(device)
    // A device that hears that its access has ended may forget this computer, whose clock is only wrong for a while.
    if (reason === EXPIRED && !isNear(hello.issuedAt, host.now(), HELLO_SKEW_MS))
      return host.refuse(from, 'handshake', 'handshake rejected')
    if (reason || !device) return host.reply(from, { kind: 'revoked', reason: reason ?? '' })
    if (device.source === 'account')
      return host.refuse(from, 'certificate_required', 'sign in to your Velmora account on this device again')
    await answerHello(host, from, hello, device.publicKey)
  }

  async #command(from: PeerAddress, message: SealedMessage): Promise<void> {
    const host = this.#host
    const channel = host.sessions.get(from.id)
    if (!channel) return host.refuse(from, 'no_session', 'no session; perform the handshake first')
    const received = await channel.receiving.run(async () => {
      const opened = await channel.session.open(message).catch(() => null)
      if (opened === null) return null
      const signed = signedCommandIn(opened)
      return { signed, gate: await passGate(host, channel, signed) }
    })
    if (!received) return host.refuse(from, 'seal', 'could not open the sealed message')
    const { signed, gate } = received
    const answer = (result: CommandResult) =>
      host.replySealed(from, channel, { topic: 'ack', data: { nonce: signed.nonce, result } })
    if (!gate.ok) return answer(await gate.result)
    host.registry.touch(channel.deviceId, host.nowIso())
    // What is known at once is said at once: later news of the same task would overtake it.
    const result = this.#commands.run(channel, gate.type, signed)
    return result instanceof Promise ? result.then(answer) : answer(result)
  }

  #onEvent(event: EngineEvent): void {
    this.#notifier.handle(event)
    // Which comes every few seconds, and says nothing of what has been done.
    if (event.type === 'task.reading') return
    const { options } = this.#host
    const topic = TOPICS[event.type]
    const following = this.#following()
    if (following.length === 0) return
    const data = options.views.event(event)
    for (const channel of following)
      this.#host
        .replySealed({ role: 'device', id: channel.deviceId }, channel, { topic, data })
        .catch(error => options.log?.(`an event did not reach a device: ${messageOf(error)}`))
  }

  /** The channels of the devices that want to hear of what happens here, and may. */
  #following(): readonly DeviceSession[] {
    const host = this.#host
    return [...host.sessions.values()].filter(
      channel => channel.subscribed && host.deviceOf(channel)?.permissions.includes('view'),
    )
  }
}

const TOPICS: Readonly<Record<Exclude<EngineEvent['type'], 'task.reading'>, string>> = {
  'task.updated': 'task',
  'task.event': 'task',
  'approval.updated': 'approval',
  'toolcall.updated': 'toolcall',
  'automation.changed': 'status',
  'foreground.changed': 'status',
}

import type { SqliteStore, TaskEngine } from '@velmora/core'
import { isRecord, type Logger, messageOf, textIn, within } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { Platform, Question } from '@velmora/platform'
import {
  type AccountTrust,
  createPinVerifier,
  DeviceAdmin,
  DirectPushSender,
  type HostIdentity,
  hashPin,
  type NoticeKind,
  type PairingPrompt,
  type PinHash,
  type RemoteHostHandle,
  type RemoteHostOptions,
  type RemoteViews,
  StoreDeviceRegistry,
  startRemoteHost,
} from '@velmora/remote-host'
import type { PairingStart, PushMode, RemoteStatus } from '../../shared/bridge/index.ts'
import type { SecretStore } from '../account/secrets.ts'
import type { DeviceKeys } from './DeviceKeys.ts'
import { OwnerQuestions } from './OwnerQuestions.ts'
import { PairedDevices } from './PairedDevices.ts'
import type { RemoteChoices } from './RemoteChoices.ts'
import { validatePin } from './remoteInput.ts'

const PIN_HASH = 'remote.pinHash'
const PAIRING_TTL_MS = 300_000
/** How long a changed setting waits for the relay before it answers that it isn't there yet. */
const ANSWER_MS = 3000
/** Some push services take nothing from a sender without any contact. */
const PLACEHOLDER_CONTACT = 'mailto:notifications@velmora.example'

interface Collaborators {
  readonly engine: TaskEngine
  readonly store: SqliteStore
  readonly secrets: Pick<SecretStore, 'get' | 'set' | 'delete'>
  readonly keys: DeviceKeys
  readonly choices: RemoteChoices
  readonly views: RemoteViews
  readonly trust: () => AccountTrust | undefined
  readonly ask: (question: Question) => Promise<number>
  readonly clipboard: Platform['clipboard']
  readonly log: Logger
  readonly changed: () => void
}

/** One life of the remote host, from the first attempt to reach the relay until it is stopped. */
interface Run {
  readonly end: AbortController
  /** Once the relay has taken this computer in. */
  host?: RemoteHostHandle
  started: Promise<void>
}

/** Decides whether the user's devices can reach this computer, and lets the owner settle which, and how far. */
export class RemoteHostManager {
  readonly devices: PairedDevices
  readonly questions: OwnerQuestions
  readonly #with: Collaborators
  readonly #registry: StoreDeviceRegistry
  readonly #offlineAdmin: DeviceAdmin
  /** Kept for the life of the application, so that a restart gives nobody new guesses. */
  readonly #stepUp = createPinVerifier(() => this.#pinHash())
  #run: Run | undefined
  #problem: string | null = null
  #pairingUntil = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    const { store, ask, changed, log } = collaborators
    const pinSet = () => this.#pinHash() !== undefined
    this.#registry = new StoreDeviceRegistry(store)
    this.#offlineAdmin = new DeviceAdmin({ registry: this.#registry, drop() {}, changed })
    const admin = () => this.#host?.service.admin ?? this.#offlineAdmin
    this.devices = new PairedDevices({ admin, pinSet })
    this.questions = new OwnerQuestions({ ask, pinSet, changed, log })
  }

  get enabled(): boolean {
    return this.#host !== undefined
  }

  /** Done once the relay has taken this computer in, or refused it. Never fails: the status tells. */
  start(): Promise<void> {
    const { choices, log } = this.#with
    if (this.#run) return this.#run.started
    this.#problem = null
    const relayUrl = choices.relayUrl()
    if (!relayUrl) {
      log.info(
        'remote control not started: no relay configured (set one in Settings → Devices, or VELMORA_RELAY_URL)',
      )
      return Promise.resolve()
    }
    const run: Run = { end: new AbortController(), started: Promise.resolve() }
    this.#run = run
    run.started = this.#startHost(run, relayUrl)
    return run.started
  }

  /** Also ends a host that still looks for its relay. */
  stop(): void {
    this.#run?.end.abort()
    this.#run = undefined
  }

  restart(): Promise<void> {
    this.stop()
    return this.start()
  }

  /** Signing in or out changes how devices are recognised, and perhaps the relay. */
  async accountChanged(): Promise<void> {
    if (this.#run || this.#with.choices.relayUrl()) await this.restart()
  }

  status(): RemoteStatus {
    const { choices } = this.#with
    const host = this.#host
    const mode = choices.pushMode()
    const contact = choices.pushContact() ?? null
    const ready = host?.service.notifierReady ?? false
    return {
      relayUrl: choices.relayUrl() ?? null,
      relayFromEnv: choices.relayFromEnv,
      running: host !== undefined,
      online: host?.relayConnected() ?? false,
      problem: this.#problem,
      pinSet: this.#pinHash() !== undefined,
      push: {
        mode,
        modeFromEnv: choices.pushFromEnv,
        contact,
        ready,
        problem: pushProblem(mode, contact, host !== undefined && !ready),
      },
      pairing:
        this.#pairingUntil > Date.now() ? { expiresAt: new Date(this.#pairingUntil).toISOString() } : null,
    }
  }

  async setRelayUrl(url: string | null): Promise<RemoteStatus> {
    this.#with.choices.setRelayUrl(url)
    await within(this.restart(), ANSWER_MS)
    return this.status()
  }

  async setPush(mode: PushMode, contact: string | null): Promise<RemoteStatus> {
    this.#with.choices.setPush(mode, contact)
    await within(this.restart(), ANSWER_MS)
    return this.status()
  }

  async setPin(pin: string | null): Promise<RemoteStatus> {
    const { secrets, changed } = this.#with
    if (pin === null) {
      await secrets.delete(PIN_HASH)
      this.devices.forgetStepUp()
    } else await secrets.set(PIN_HASH, JSON.stringify(await hashPin(validatePin(pin))))
    changed()
    return this.status()
  }

  /** The code goes to the clipboard too. */
  async startPairing(): Promise<PairingStart> {
    const { choices, clipboard, changed, log } = this.#with
    const relayUrl = choices.relayUrl()
    if (!this.#host || !relayUrl) throw new InvalidInput('Remote control is off. Set a relay first.')
    const { token, encoded } = this.#host.service.startPairing(relayUrl, 'local', PAIRING_TTL_MS)
    this.#pairingUntil = token.expiresAt
    await clipboard
      .writeText(encoded)
      .catch(error => log.warn(`the pairing code was not copied: ${messageOf(error)}`))
    changed()
    return { code: encoded, expiresAt: new Date(token.expiresAt).toISOString() }
  }

  cancelPairing(): void {
    this.#host?.service.cancelPairing()
    this.#endPairing()
  }

  /** Pairing from the tray, where only a box can say what to do next. */
  async pairDevice(): Promise<void> {
    if (!this.#host)
      return this.#tell('Remote control is off', 'Set a relay in Settings → Devices to pair devices.')
    await this.startPairing()
    await this.#tell(
      'Pairing code copied',
      'The one-time pairing code is on your clipboard (also shown in Settings → Devices). Open the Velmora app on your phone or other computer, choose “Pair a computer”, and paste it within 5 minutes. You will then confirm a short code that must match on both screens.',
    )
  }

  async testDeviceNotification(id: string): Promise<{ readonly ok: boolean; readonly error?: string }> {
    this.devices.need(id)
    if (!this.#host) return { ok: false, error: 'Remote control is off.' }
    const { ok, error } = await this.#host.service.testNotification(id)
    return ok ? { ok } : { ok, error: error ?? '' }
  }

  hostIdentity(): Promise<HostIdentity> {
    return this.#with.keys.identity()
  }

  /** For a statement that the account client has checked: the device loses its access, whether or not a host runs. */
  async applyRevocation(statement: unknown): Promise<void> {
    const deviceId = isRecord(statement) && isRecord(statement.body) ? textIn(statement.body, 'deviceId') : ''
    this.questions.forget(deviceId)
    const host = this.#host
    if (await host?.service.applyRevocation(statement)) {
      host?.forwardRevocation(statement)
      return
    }
    const device = this.#registry.get(deviceId)
    if (device?.source === 'account' && !device.revoked) this.devices.revoke(deviceId)
  }

  get #host(): RemoteHostHandle | undefined {
    return this.#run?.host
  }

  async #startHost(run: Run, relayUrl: string): Promise<void> {
    const { choices, log, changed } = this.#with
    const { signal } = run.end
    try {
      const options = await this.#hostOptions(relayUrl)
      run.host = await startRemoteHost(options, signal)
      log.info(`remote control online via ${relayUrl} (notifications: ${choices.pushMode()})`)
    } catch (error) {
      // Somebody stopped it, and perhaps started another one.
      if (signal.aborted) return
      this.#run = undefined
      this.#problem = messageOf(error)
      log.warn(`remote control failed to start: ${this.#problem}`)
    }
    changed()
  }

  async #hostOptions(relayUrl: string): Promise<RemoteHostOptions> {
    const { engine, store, keys, choices, views, trust, changed, log } = this.#with
    const authorities = choices.authorities()
    const pushExtraOrigins = choices.testPushOrigins()
    const push = await this.#pushSender(pushExtraOrigins)
    const identity = await keys.identity()
    const account = trust()
    return {
      api: engine,
      store,
      identity,
      relayUrl,
      ...(authorities !== undefined && { authorities }),
      stepUp: this.#stepUp,
      presence() {
        if (!engine.isAutomationEnabled()) return 'automation_off'
        return engine.foregroundOwner() ? 'busy' : 'online'
      },
      views,
      onPairing: prompt => void this.#confirmPairing(prompt),
      ...(push && { push }),
      pushAllow: (kind, taskId) => this.#agentAllows(kind, taskId),
      pushExtraOrigins,
      onDevicesChanged: changed,
      log: log.info,
      ...(account && { account }),
    }
  }

  async #pushSender(extraOrigins: readonly string[]): Promise<RemoteHostOptions['push']> {
    const { choices, keys } = this.#with
    const mode = choices.pushMode()
    if (mode === 'off') return undefined
    if (mode === 'relay') return mode
    const subject = choices.pushContact() ?? PLACEHOLDER_CONTACT
    return new DirectPushSender({ keys: await keys.vapid(), subject, extraOrigins })
  }

  async #confirmPairing(prompt: PairingPrompt): Promise<void> {
    await this.questions.confirmPairing(prompt)
    this.#endPairing()
  }

  #endPairing(): void {
    this.#pairingUntil = 0
    this.#with.changed()
  }

  /** The switches of the task's agent count for devices as they do for this computer. */
  #agentAllows(kind: NoticeKind, taskId: string): boolean {
    const { store } = this.#with
    const choices = store.getAgent(store.getTask(taskId)?.agentId ?? '')?.notifications
    switch (kind) {
      case 'approval':
      case 'question':
        return choices?.onApproval !== false
      case 'finished':
        return choices?.onComplete !== false
      case 'failed':
      case 'blocked':
        return choices?.onFailure !== false
      default:
        return true
    }
  }

  #pinHash(): PinHash | undefined {
    const stored = this.#with.secrets.get(PIN_HASH)
    const hash: unknown = stored === undefined ? undefined : JSON.parse(stored)
    return isRecord(hash) ? { salt: textIn(hash, 'salt'), hash: textIn(hash, 'hash') } : undefined
  }

  async #tell(message: string, detail: string): Promise<void> {
    const { ask } = this.#with
    await ask({ type: 'info', title: 'Velmora', message, detail, buttons: ['OK'], default: 0, cancel: 0 })
  }
}

function pushProblem(mode: PushMode, contact: string | null, unready: boolean): string | null {
  if (mode === 'relay' && unready)
    return 'The relay does not send notifications. Use “This computer sends them”, or set the relay up for notifications.'
  if (mode === 'direct' && !contact)
    return 'Add a contact address: Apple devices (iPhone, iPad, Safari) only accept notifications from a sender with a real contact.'
  return null
}

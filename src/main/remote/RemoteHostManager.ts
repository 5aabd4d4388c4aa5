import { messageOf, parseRecord, textIn, within } from '@velmora/ground'
import type { Platform, Question } from '@velmora/platform'
import type { RevocationStatement } from '@velmora/protocol'
import {
  createPinVerifier,
  DeviceAdmin,
  type HostIdentity,
  hashPin,
  isRemovedBy,
  OpenRequests,
  type PairingPrompt,
  type PinHash,
  type RemoteHostHandle,
  StoreDeviceRegistry,
  startRemoteHost,
} from '@velmora/remote-host'
import type { PushMode, RemoteStatus } from '../../shared/bridge/index.ts'
import type { SecretStore } from '../account/secrets.ts'
import { type HostSurroundings, hostOptions } from './hostOptions.ts'
import { OwnerQuestions } from './OwnerQuestions.ts'
import { PairedDevices } from './PairedDevices.ts'
import { Pairing } from './Pairing.ts'
import { validatePin } from './remoteInput.ts'

const PIN_HASH = 'remote.pinHash'
/** How long a changed setting waits for the relay before it answers that it isn't there yet. */
const ANSWER_MS = 3000
/** How long a relay that refused this computer is left alone: it may only have been starting up itself. */
const REFUSED_MS = 30_000

interface Collaborators extends HostSurroundings {
  readonly secrets: Pick<SecretStore, 'get' | 'set' | 'delete'>
  readonly ask: (question: Question) => Promise<number>
  readonly clipboard: Platform['clipboard']
  /** Why the account's devices can't be recognised yet, although somebody is signed in. */
  readonly accountMissing: () => string | null
  /** Runs whenever the relay is reached. */
  readonly reached: () => void
}

/** One life of the remote host, from the first attempt to reach the relay until it is stopped. */
interface Run {
  /** Where it began to reach this computer, and for whose devices. */
  readonly account: string
  /** The certificate that the relay knows, by its signature. */
  certificate: string | undefined
  readonly end: AbortController
  /** Once the relay has taken this computer in. */
  host?: RemoteHostHandle
  started: Promise<void>
  /** Why the relay can't be reached at the moment. */
  unreachable?: string | null
  /** Why the attempt before it failed. */
  readonly problemBefore: string | null
}

/** Decides whether the user's devices can reach this computer, and lets the owner settle which, and how far. */
export class RemoteHostManager {
  readonly devices: PairedDevices
  readonly questions: OwnerQuestions
  readonly pairing: Pairing
  readonly #with: Collaborators
  readonly #registry: StoreDeviceRegistry
  readonly #offlineAdmin: DeviceAdmin
  /** Kept for the life of the application, so that a restart gives nobody new guesses. */
  readonly #stepUp = createPinVerifier(() => this.#pinHash())
  readonly #requests = new OpenRequests()
  #run: Run | undefined
  #problem: string | null = null
  #retry: NodeJS.Timeout | undefined

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    const { store, changed, choices } = collaborators
    const pinSet = () => this.#pinHash() !== undefined
    this.#registry = new StoreDeviceRegistry(store)
    this.#offlineAdmin = new DeviceAdmin({ registry: this.#registry, drop() {}, changed })
    const admin = () => this.#host?.service.admin ?? this.#offlineAdmin
    this.devices = new PairedDevices({ admin, pinSet })
    this.questions = new OwnerQuestions({ ...collaborators, pinSet })
    this.pairing = new Pairing({
      ...collaborators,
      host: () => this.#host,
      relayUrl: () => choices.relayUrl(),
      questions: this.questions,
    })
  }

  get enabled(): boolean {
    return this.#host !== undefined
  }

  /** Done once the relay has taken this computer in, or refused it. Never fails: the status tells. */
  start(): Promise<void> {
    const { choices, log, trust } = this.#with
    if (this.#run) return this.#run.started
    clearTimeout(this.#retry)
    const problemBefore = this.#problem
    this.#problem = null
    const relayUrl = choices.relayUrl()
    if (!relayUrl) {
      log.info(
        'remote control not started: no relay configured (set one in Settings → Devices, or VELMORA_RELAY_URL)',
      )
      return Promise.resolve()
    }
    const run: Run = {
      account: this.#accountWord(),
      certificate: trust()?.hostCert()?.sig,
      end: new AbortController(),
      started: Promise.resolve(),
      problemBefore,
    }
    this.#run = run
    run.started = this.#startHost(run, relayUrl)
    return run.started
  }

  /** Also ends a host that still looks for its relay. */
  stop(): void {
    clearTimeout(this.#retry)
    this.#run?.end.abort()
    this.#run = undefined
    this.pairing.end()
  }

  restart(): Promise<void> {
    this.stop()
    return this.start()
  }

  /**
   * Signing in or out changes how devices are recognised, and perhaps the relay. Any other change of the account, as
   * the certificate's renewal twice a day, costs no device its channel.
   */
  async accountChanged(): Promise<void> {
    const { choices, trust } = this.#with
    const run = this.#run
    if (!run && choices.relayUrl() === undefined) return
    if (run?.account !== this.#accountWord()) return this.restart()
    const certificate = trust()?.hostCert()?.sig
    if (run.certificate === certificate) return
    run.certificate = certificate
    run.host?.registerAnew()
  }

  status(): RemoteStatus {
    const { choices } = this.#with
    const accountMissing = this.#with.accountMissing()
    const host = this.#host
    const mode = choices.pushMode()
    const contact = choices.pushContact() ?? null
    const ready = host?.service.notifierReady ?? false
    return {
      relayUrl: choices.relayUrl() ?? null,
      relayFromEnv: choices.relayFromEnv,
      running: host !== undefined,
      online: host?.relayConnected() === true && accountMissing === null,
      problem: this.#problem,
      unreachable: this.#run?.unreachable ?? accountMissing,
      pinSet: this.#pinHash() !== undefined,
      push: {
        mode,
        modeFromEnv: choices.pushFromEnv,
        contact,
        ready,
        problem: pushProblem(mode, contact, host !== undefined && !ready),
      },
      pairing: this.pairing.status(),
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
  async applyRevocation(statement: RevocationStatement): Promise<void> {
    const { deviceId } = statement.body
    this.questions.forget(deviceId)
    const host = this.#host
    if (await host?.service.applyRevocation(statement)) {
      host?.forwardRevocation(statement)
      return
    }
    const device = this.#registry.get(deviceId)
    if (isRemovedBy(device, statement.body)) this.devices.revoke(deviceId)
  }

  get #host(): RemoteHostHandle | undefined {
    return this.#run?.host
  }

  #accountWord(): string {
    const { choices, trust } = this.#with
    return [choices.relayUrl(), trust()?.accountId()].join(' ')
  }

  async #startHost(run: Run, relayUrl: string): Promise<void> {
    const { choices, log, changed } = this.#with
    const { signal } = run.end
    try {
      const options = await hostOptions(this.#with, relayUrl)
      const onPairing = (prompt: PairingPrompt) => void this.pairing.confirm(prompt)
      const onUnreachable = (reason: string | null) => {
        run.unreachable = reason
        if (reason === null) this.#with.reached()
      }
      const here = { stepUp: this.#stepUp, requests: this.#requests, onPairing, onUnreachable }
      run.host = await startRemoteHost({ ...options, ...here }, signal)
      log.info(`remote control online via ${relayUrl} (notifications: ${choices.pushMode()})`)
    } catch (error) {
      // Somebody stopped it, and perhaps started another one.
      if (signal.aborted) return
      this.#run = undefined
      this.#problem = messageOf(error)
      if (this.#problem !== run.problemBefore) log.warn(`remote control failed to start: ${this.#problem}`)
      // Whatever failed before the relay answered waits for the user: to ask for a key again could ask for a password.
      if (run.unreachable !== undefined) this.#retry = setTimeout(() => void this.start(), REFUSED_MS).unref()
    }
    changed()
  }

  #pinHash(): PinHash | undefined {
    const hash = parseRecord(this.#with.secrets.get(PIN_HASH) ?? '')
    return hash && { salt: textIn(hash, 'salt'), hash: textIn(hash, 'hash') }
  }
}

function pushProblem(mode: PushMode, contact: string | null, unready: boolean): string | null {
  if (mode === 'relay' && unready)
    return 'The relay does not send notifications. Use “This computer sends them”, or set the relay up for notifications.'
  if (mode === 'direct' && !contact)
    return 'Add a contact address: Apple devices (iPhone, iPad, Safari) only accept notifications from a sender with a real contact.'
  return null
}

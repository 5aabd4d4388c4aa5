import { type Logger, messageOf } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { Platform, Question } from '@velmora/platform'
import type { PairingPrompt, RemoteHostHandle } from '@velmora/remote-host'
import type { PairingStart, RemoteStatus } from '../../shared/bridge/index.ts'
import type { OwnerQuestions } from './OwnerQuestions.ts'

const PAIRING_TTL_MS = 300_000

interface Collaborators {
  readonly host: () => RemoteHostHandle | undefined
  readonly relayUrl: () => string | undefined
  readonly questions: OwnerQuestions
  readonly ask: (question: Question) => Promise<number>
  readonly clipboard: Platform['clipboard']
  readonly log: Logger
  readonly changed: () => void
}

/** Brings a new device to this computer by a code that is good for one device and a few minutes. */
export class Pairing {
  readonly #with: Collaborators
  #until = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** The code goes to the clipboard too. */
  async start(): Promise<PairingStart> {
    const { host, relayUrl, clipboard, changed, log } = this.#with
    const relay = relayUrl()
    const service = host()?.service
    if (!service || !relay) throw new InvalidInput('Remote control is off. Set a relay first.')
    const { token, encoded } = service.startPairing(relay, 'local', PAIRING_TTL_MS)
    this.#until = token.expiresAt
    const copied = await clipboard.writeText(encoded).then(
      () => true,
      error => {
        log.warn(`the pairing code was not copied: ${messageOf(error)}`)
        return false
      },
    )
    changed()
    return { code: encoded, expiresAt: new Date(token.expiresAt).toISOString(), copied }
  }

  cancel(): void {
    this.#with.host()?.service.cancelPairing()
    this.end()
  }

  /** No code is good any more: it was answered, or its host has gone. */
  end(): void {
    if (this.#until === 0) return
    this.#until = 0
    this.#with.changed()
  }

  async confirm(prompt: PairingPrompt): Promise<void> {
    const until = this.#until
    await this.#with.questions.confirmPairing(prompt)
    // A code that was shown meanwhile goes on.
    if (this.#until === until) this.end()
  }

  status(): RemoteStatus['pairing'] {
    return this.#until > Date.now() ? { expiresAt: new Date(this.#until).toISOString() } : null
  }

  /** From the tray, where only a box can say what to do next. */
  async startInBox(): Promise<void> {
    if (!this.#with.host())
      return this.#tell('Remote control is off', 'Set a relay in Settings → Devices to pair devices.')
    const { copied } = await this.start()
    if (!copied)
      return this.#tell(
        'The pairing code could not be copied',
        'Press “Pair a device” in Settings → Devices to see a code there.',
      )
    await this.#tell(
      'Pairing code copied',
      'The one-time pairing code is on your clipboard (also shown in Settings → Devices). Open the Velmora app on your phone or other computer, choose “Pair a computer”, and paste it within 5 minutes. You will then confirm a short code that must match on both screens.',
    )
  }

  async #tell(message: string, detail: string): Promise<void> {
    const { ask } = this.#with
    await ask({ type: 'info', title: 'Velmora', message, detail, buttons: ['OK'], default: 0, cancel: 0 })
  }
}

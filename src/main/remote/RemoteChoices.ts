import { readFileSync } from 'node:fs'
import type { SqliteStore } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import { PUSH_MODES, type PushMode } from '../../shared/bridge/index.ts'
import { validatePushContact, validateRelayUrl } from './remoteInput.ts'

interface Collaborators {
  readonly store: Pick<SqliteStore, 'getSetting' | 'setSetting'>
  readonly installed: boolean
  readonly log: Logger
  /** Where the account's devices meet, while this computer belongs to one. */
  readonly accountRelay: () => string | undefined
}

const RELAY = 'remote.relayUrl'
/** Stored in place of an address: off, also when the account has a relay. */
const OFF = ''
const PUSH_MODE = 'remote.pushMode'
const PUSH_CONTACT = 'remote.pushContact'

/** How devices reach this computer: what the environment says, else the owner, else the account. */
export class RemoteChoices {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** VELMORA_RELAY_URL names the relay for one session. */
  get relayFromEnv(): boolean {
    return Boolean(environment('VELMORA_RELAY_URL'))
  }

  relayUrl(): string | undefined {
    const chosen = this.#with.store.getSetting(RELAY)
    const relay = typeof chosen === 'string' ? chosen : this.#with.accountRelay()
    return environment('VELMORA_RELAY_URL') ?? (relay || undefined)
  }

  setRelayUrl(url: string | null): void {
    if (this.relayFromEnv)
      throw new InvalidInput('The relay is set by VELMORA_RELAY_URL for this session; change it there.')
    const { store, accountRelay } = this.#with
    const none = accountRelay() ? OFF : null
    store.setSetting(RELAY, url?.trim() ? validateRelayUrl(url) : none)
  }

  /** Whoever signs in anew wants to reach this computer, though it was off before. */
  allowAccountRelay(): void {
    const { store } = this.#with
    if (store.getSetting(RELAY) === OFF) store.setSetting(RELAY, null)
  }

  /** VELMORA_PUSH_SENDER is one of `PUSH_MODES`, for one session. */
  get pushFromEnv(): boolean {
    return Boolean(environment('VELMORA_PUSH_SENDER'))
  }

  pushMode(): PushMode {
    const sources = [environment('VELMORA_PUSH_SENDER'), this.#with.store.getSetting(PUSH_MODE)]
    for (const source of sources) {
      const mode = PUSH_MODES.find(each => each === source)
      if (mode) return mode
    }
    return 'direct'
  }

  /** How push services reach whoever sends, as `validatePushContact` writes it; VELMORA_PUSH_SUBJECT comes first. */
  pushContact(): string | undefined {
    const chosen = this.#with.store.getSetting(PUSH_CONTACT)
    return environment('VELMORA_PUSH_SUBJECT') ?? (typeof chosen === 'string' ? chosen : undefined)
  }

  setPush(mode: PushMode, contact: string | null): void {
    if (this.pushFromEnv)
      throw new InvalidInput('Notifications are set by VELMORA_PUSH_SENDER for this session.')
    const { store } = this.#with
    store.setSetting(PUSH_CONTACT, contact?.trim() ? validatePushContact(contact) : null)
    store.setSetting(PUSH_MODE, mode)
  }

  /** Who may vouch for the relay, when it isn't a public authority: the certificates in VELMORA_RELAY_CA_FILE. */
  authorities(): string | undefined {
    const file = environment('VELMORA_RELAY_CA_FILE')
    if (!file) return undefined
    try {
      return readFileSync(file, 'utf8')
    } catch {
      this.#with.log.warn(`VELMORA_RELAY_CA_FILE could not be read: ${file}`)
      return undefined
    }
  }

  /** In a checkout, VELMORA_PUSH_TEST_ORIGIN adds a push service to those of the browsers. */
  testPushOrigins(): readonly string[] {
    const address = environment('VELMORA_PUSH_TEST_ORIGIN')
    if (!address) return []
    const { installed, log } = this.#with
    if (!installed) return [new URL(address).origin]
    log.warn('VELMORA_PUSH_TEST_ORIGIN is ignored in a packaged build')
    return []
  }
}

function environment(name: string): string | undefined {
  return process.env[name]?.trim() || undefined
}

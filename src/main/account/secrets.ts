import { setTimeout } from 'node:timers/promises'
import { isRecord } from '@velmora/core/types'
import { JsonFile, Listeners, Queue, type Redactor, Retries } from '@velmora/ground'
import type { Off, Vault } from '@velmora/platform'

interface SecretStatus {
  readonly set: boolean
  readonly hint: string | null
  readonly problem: string | null
}

interface SecretStoreOptions {
  readonly file: string
  readonly vault: Vault
  readonly redactor: Redactor
  /** Values that stay hidden whatever happens to the stored ones, such as a key from the environment. */
  readonly alwaysHidden?: readonly string[]
}

interface StoredSecrets {
  readonly version: typeof VERSION
  readonly entries: Readonly<Record<string, unknown>>
}

const VERSION = 1
const ACCOUNT = process.platform === 'win32' ? 'Windows account' : 'account'

/** An open keyring answers sooner. */
const PATIENCE_MS = 1000

/** How long a locked keyring is left alone until it is looked at again. */
const LOOKS = { firstMs: 5_000, longestMs: 300_000 }

/**
 * Every secret that the application keeps: one file, each value encrypted by the operating system's protected
 * storage and never written in the clear. Reads answer from memory.
 */
export class SecretStore {
  readonly #options: SecretStoreOptions
  readonly #file: JsonFile<StoredSecrets>
  readonly #values = new Map<string, string>()
  readonly #problems = new Map<string, string>()
  #available = false
  #fileProblem: string | null = null
  #loading: Promise<void> | undefined
  readonly #readers = new Listeners<[]>()
  readonly #looks = new Retries(() => void this.refresh(), LOOKS)
  /** Changes end in the order they were asked for, and none loses another's entry. */
  readonly #changes = new Queue()

  private constructor(options: SecretStoreOptions) {
    this.#options = options
    this.#file = new JsonFile(options.file, storedSecrets)
  }

  /**
   * Never fails: `status` reports what can't be read. A keyring that asks the user for its password is not waited for;
   * `subscribe` tells when its secrets have come.
   */
  static async open(options: SecretStoreOptions): Promise<SecretStore> {
    const secrets = new SecretStore(options)
    await Promise.race([secrets.#load(), setTimeout(PATIENCE_MS, undefined, { ref: false })])
    return secrets
  }

  /** Hears of secrets that were read again, or could not be. */
  subscribe(listener: () => void): Off {
    return this.#readers.add(listener)
  }

  /** To be awaited by what can't go on without a secret: the keyring may have been locked when it was asked last. */
  async retry(): Promise<void> {
    if (this.#isLocked) await this.#load()
  }

  /** Reads the secrets of a keyring that the user has opened meanwhile, and asks them for nothing. Never fails. */
  async refresh(): Promise<void> {
    if (this.#available) return
    if (!this.#loading && !(await this.#options.vault.isOpen?.())) this.#looks.fail()
    else await this.#load()
  }

  get storage(): { readonly available: boolean; readonly label: string } {
    return { available: this.#available, label: storageLabel() }
  }

  get(name: string): string | undefined {
    return this.#values.get(name)
  }

  /** Whether there is one that a locked keyring keeps for now. */
  isLocked(name: string): boolean {
    return this.#isLocked && this.#problems.has(name)
  }

  status(name: string): SecretStatus {
    const value = this.#values.get(name)
    return {
      set: Boolean(value),
      hint: value ? secretHint(value) : null,
      problem: this.#problems.get(name) ?? this.#fileProblem,
    }
  }

  /** For what is made anew when it is missing: fails while there is a value that only can't be read yet. */
  async find(name: string): Promise<string | undefined> {
    if (this.#mayKnowMore) await this.#load()
    const problem = this.#fileProblem ?? (this.#available ? undefined : this.#problems.get(name))
    if (problem) throw new Error(problem)
    return this.get(name)
  }

  async set(name: string, value: string): Promise<void> {
    if (this.#mayKnowMore) await this.#load()
    const { available, label } = this.storage
    if (!available)
      throw new Error(
        `Secure storage is not available, so the key was not saved. Velmora only stores keys encrypted with ${label}.`,
      )
    await this.#save(name, value)
  }

  /** The redactor goes on hiding the value until the process ends. */
  async delete(name: string): Promise<void> {
    // Otherwise what is just being read would bring the value back.
    if (this.#loading) await this.#loading
    await this.#changes.run(async () => {
      const { [name]: entry, ...others } = await this.#entries()
      if (entry !== undefined) await this.#file.write({ version: VERSION, entries: others })
      this.#values.delete(name)
      this.#problems.delete(name)
    })
  }

  #save(name: string, value: string): Promise<void> {
    const { vault, redactor } = this.#options
    return this.#changes.run(async () => {
      const data = Buffer.from(await vault.seal(value)).toString('base64')
      const entry = { data, updatedAt: new Date().toISOString() }
      await this.#file.write({ version: VERSION, entries: { ...(await this.#entries()), [name]: entry } })
      const old = this.#values.get(name)
      this.#values.set(name, value)
      this.#problems.delete(name)
      if (old !== undefined && !this.#mustHide(old)) redactor.unregister(old)
      redactor.register(value)
    })
  }

  get #isLocked(): boolean {
    return this.#loading !== undefined || !this.#available
  }

  /** A keyring that was locked at the start can be open by now, and a file can be read again. */
  get #mayKnowMore(): boolean {
    return this.#isLocked || this.#fileProblem !== null
  }

  #load(): Promise<void> {
    this.#loading ??= this.#readAll().finally(() => {
      this.#loading = undefined
    })
    return this.#loading
  }

  async #readAll(): Promise<void> {
    const sealed = await this.#sealed()
    // Said before the keyring answers, which can take as long as its user.
    const missing = `A saved key exists but ${this.storage.label} is not available right now.`
    for (const { name } of sealed) if (!this.#values.has(name)) this.#problems.set(name, missing)
    this.#available = await this.#options.vault.available().catch(() => false)
    if (this.#available) await Promise.all(sealed.map(({ name, data }) => this.#unseal(name, data)))
    if (this.#available) this.#looks.succeed()
    else if (sealed.length > 0) this.#looks.fail()
    this.#readers.notify()
  }

  async #sealed(): Promise<readonly { readonly name: string; readonly data: string }[]> {
    this.#fileProblem = null
    try {
      return Object.entries(await this.#entries()).flatMap(([name, entry]) =>
        isRecord(entry) && typeof entry.data === 'string' && entry.data ? [{ name, data: entry.data }] : [],
      )
    } catch {
      this.#fileProblem =
        'The saved keys could not be read. Check that Velmora may read its data folder, then restart it.'
      return []
    }
  }

  async #unseal(name: string, data: string): Promise<void> {
    const { vault, redactor } = this.#options
    try {
      const { text, sealAgain } = await vault.open(Buffer.from(data, 'base64'))
      this.#values.set(name, text)
      this.#problems.delete(name)
      redactor.register(text)
      // The value is known and its old form still opens, so a failed save costs nothing.
      if (sealAgain) await this.#save(name, text).catch(() => {})
    } catch {
      this.#problems.set(
        name,
        `The saved key could not be decrypted (it may come from another ${ACCOUNT}). Enter it again.`,
      )
    }
  }

  /** Two names can hold one value, and one can equal a key from the environment. */
  #mustHide(value: string): boolean {
    return [...this.#values.values(), ...(this.#options.alwaysHidden ?? [])].includes(value)
  }

  async #entries(): Promise<StoredSecrets['entries']> {
    return (await this.#file.read())?.entries ?? {}
  }
}

/** Enough of a secret to recognise it by. */
export function secretHint(value: string): string {
  return `····${value.slice(-4)}`
}

function storedSecrets(content: unknown): StoredSecrets | undefined {
  if (!isRecord(content) || content.version !== VERSION || !isRecord(content.entries)) return undefined
  return { version: VERSION, entries: content.entries }
}

function storageLabel(): string {
  if (process.platform === 'win32') return 'Windows Data Protection'
  return process.platform === 'darwin' ? 'the macOS Keychain' : "your system's secret storage"
}

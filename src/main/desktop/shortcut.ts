import { type Logger, messageOf, Queue } from '@velmora/ground'
import type { Hotkey } from '@velmora/platform'
import type { ShortcutStatus } from '../../shared/bridge/index.ts'
import { DEFAULT_STOP_SHORTCUT, shortcutLabel, shortcutProblem } from '../../shared/shortcut.ts'

interface Collaborators {
  readonly hotkey: Hotkey
  readonly onPress: () => void
  readonly log: Pick<Logger, 'info' | 'warn'>
}

/** The global keyboard shortcut that stops all automation. */
export class StopShortcut {
  readonly #with: Collaborators
  #status: ShortcutStatus = { accelerator: DEFAULT_STOP_SHORTCUT, registered: false, error: null }
  /** The accelerator that the system holds for us. */
  #held: string | null = null
  /** Changes that overlap would leave two accelerators registered, or none. */
  readonly #changes = new Queue()

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  status(): ShortcutStatus {
    return this.#status
  }

  /** Registers the stored accelerator; the status says whether that worked. */
  apply(accelerator: string): Promise<ShortcutStatus> {
    return this.#changes.run(() => this.#replace(accelerator))
  }

  /** Fails with a sentence for the user when the new accelerator can't be had; the present one then stays. */
  change(accelerator: string): Promise<ShortcutStatus> {
    return this.#changes.run(async () => {
      const problem = shortcutProblem(accelerator)
      if (problem) throw new Error(problem)
      const previous = this.#status.accelerator
      const outcome = await this.#replace(accelerator)
      if (outcome.registered) return outcome
      await this.#replace(previous)
      throw new Error(outcome.error ?? `${shortcutLabel(accelerator)} could not be registered.`)
    })
  }

  dispose(): Promise<void> {
    return this.#changes.run(async () => this.#release())
  }

  async #replace(accelerator: string): Promise<ShortcutStatus> {
    this.#release()
    const error = await this.#register(accelerator)
    this.#status = { accelerator, registered: error === null, error }
    return this.#status
  }

  async #register(accelerator: string): Promise<string | null> {
    const { hotkey, onPress, log } = this.#with
    const label = shortcutLabel(accelerator)
    const answer = await hotkey.register(accelerator, onPress).catch(error => {
      log.warn(`the system failed to register a shortcut: ${messageOf(error)}`)
      return 'unsupported' as const
    })
    switch (answer) {
      case 'ok':
        this.#held = accelerator
        log.info(`stop shortcut registered: ${accelerator}`)
        return null
      case 'invalid':
        return `${label} is not a valid shortcut.`
      case 'taken':
        log.warn(`stop shortcut not registered: ${accelerator}`)
        return `${label} is already used by another app. Choose a different stop shortcut.`
      case 'unsupported':
        log.warn(`stop shortcut not registered: ${accelerator}`)
        return 'Velmora cannot register a stop shortcut on this system.'
    }
  }

  #release(): void {
    if (this.#held !== null) this.#with.hotkey.release(this.#held)
    this.#held = null
  }
}

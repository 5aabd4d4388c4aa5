import type { StopSource, TaskEngine } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import type { Dialogs } from '@velmora/platform'
import type { Notifier } from '../desktop/notifications.ts'

const NOT_STOPPED = 'Velmora could not stop everything. Quit Velmora to stop it now.'

interface Collaborators {
  readonly engine: Pick<TaskEngine, 'stopAll' | 'setAutomationEnabled' | 'foregroundOwner' | 'pauseTask'>
  readonly notifier: Pick<Notifier, 'confirm'>
  readonly dialogs: Pick<Dialogs, 'errorBox'>
  readonly log: Logger
}

/** Stopping and resuming work from outside the window: by shortcut, tray and indicator. */
export class AutomationSwitch {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Fails when not everything could be stopped; nobody may be told otherwise. */
  stopAll(reason: string, source: StopSource = 'window'): void {
    try {
      this.#with.engine.stopAll(reason, source)
    } catch (error) {
      this.#with.log.error('stop all failed', error)
      throw error
    }
  }

  stopFromShortcut(): void {
    if (!this.#stopOrWarn('Stop shortcut pressed', 'shortcut')) return
    this.#with.notifier.confirm(
      'Velmora stopped all automation',
      'Every task is paused. Turn automation back on from the tray or the app when you are ready.',
    )
  }

  stopFromTray(): void {
    this.#stopOrWarn('Stopped from the tray', 'tray')
  }

  resumeAutomation(reason: string): void {
    const { engine, log } = this.#with
    try {
      engine.setAutomationEnabled(true, reason)
    } catch (error) {
      log.error('could not turn automation on', error)
    }
  }

  /** Gives the mouse and keyboard back to the user; other tasks go on. */
  stopForegroundTask(): void {
    const { engine, log } = this.#with
    try {
      const owner = engine.foregroundOwner()
      if (owner) engine.pauseTask(owner.id)
    } catch (error) {
      log.error('could not pause the foreground task', error)
      this.#warn()
    }
  }

  #stopOrWarn(reason: string, source: StopSource): boolean {
    try {
      this.stopAll(reason, source)
      return true
    } catch {
      this.#warn()
      return false
    }
  }

  #warn(): void {
    const { notifier, dialogs, log } = this.#with
    notifier.confirm('Velmora', NOT_STOPPED, () => {
      dialogs.errorBox('Velmora', NOT_STOPPED).catch(error => log.error('warning not shown', error))
    })
  }
}

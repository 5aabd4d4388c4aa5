import type { SqliteStore, TaskState } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import type { AppWindow, Cancellable, Dialogs, Question, TrayFacility } from '@velmora/platform'
import type { Notifier } from '../desktop/notifications.ts'
import type { SettingsService } from '../settings/settings.ts'
import { closePrompt, quitPrompt, trayMissingPrompt, UNSAVED_PROMPT } from './leavingPrompts.ts'
import type { MainWindow } from './MainWindow.ts'

const WORKING_STATES: readonly TaskState[] = ['planning', 'running']

interface Collaborators {
  readonly store: SqliteStore
  readonly dialogs: Pick<Dialogs, 'ask'>
  readonly tray: Pick<TrayFacility, 'supported'>
  readonly settings: Pick<
    SettingsService,
    'keepRunning' | 'takeBackgroundHint' | 'noteBackgroundNoticeMissed'
  >
  readonly notifier: Pick<Notifier, 'confirm'>
  readonly log: Logger
  readonly window: Pick<MainWindow, 'get' | 'send' | 'show' | 'mayUnload'>
  readonly isQuitting: () => boolean
  readonly quit: () => void
}

/**
 * What closing the window and choosing Quit mean: the user is asked before work under way is paused, and before
 * what they have typed is lost.
 */
export class Leaving {
  readonly #with: Collaborators
  /** Any question about closing or quitting is on screen. */
  #closePromptOpen = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  async requestQuit(): Promise<void> {
    const working = this.#workingTasks()
    if (working === 0) return this.#quit()
    const prompt = { ...quitPrompt(working), default: 1, cancel: 1 }
    const answer = await this.#ask(prompt, this.#with.window.get(), 'quit prompt failed')
    if (answer === 0) await this.#quit()
  }

  async onWindowClose(request: Cancellable, window: AppWindow): Promise<void> {
    const { settings, tray, isQuitting } = this.#with
    if (isQuitting()) return
    request.cancel()
    const keepRunning = settings.keepRunning()
    if (keepRunning && tray.supported()) {
      window.hide()
      this.#explainOnce()
      return
    }
    const working = this.#workingTasks()
    if (!keepRunning && working === 0) return this.#quit()
    const prompt = tray.supported() ? closePrompt(working) : trayMissingPrompt(working)
    const answer = await this.#ask({ ...prompt, default: 1, cancel: 2 }, window, 'close prompt failed')
    if (answer === 0) await this.#quit()
    if (answer !== 1) return
    if (tray.supported()) window.hide()
    // Only the taskbar leads back to it then.
    else window.minimise()
  }

  async #quit(): Promise<void> {
    const { window, quit } = this.#with
    if (!(await window.mayUnload())) {
      const prompt = { ...UNSAVED_PROMPT, default: 1, cancel: 1 }
      const answer = await this.#ask(prompt, window.get(), 'unsaved prompt failed')
      if (answer === 1) window.show()
      if (answer !== 0) return
    }
    quit()
  }

  #explainOnce(): void {
    const { settings, notifier, window } = this.#with
    if (!settings.takeBackgroundHint()) return
    notifier.confirm(
      'Velmora is still running',
      'It keeps working in the background. Open it or stop everything from the tray icon.',
      () => {
        settings.noteBackgroundNoticeMissed()
        // The page explains it then.
        window.send({ type: 'settings.changed' })
      },
    )
  }

  /** A question that can't be asked must not keep the user from quitting. */
  #workingTasks(): number {
    try {
      return this.#with.store.listTasks({ states: WORKING_STATES }).length
    } catch {
      return 0
    }
  }

  /** The pressed button; the first one, which quits, where nothing can be asked; none while another question is open. */
  async #ask(
    prompt: Omit<Question, 'type' | 'title'>,
    over: AppWindow | undefined,
    failure: string,
  ): Promise<number | undefined> {
    const { dialogs, log } = this.#with
    if (this.#closePromptOpen) return undefined
    this.#closePromptOpen = true
    try {
      return await dialogs.ask({ ...prompt, type: 'question', title: 'Velmora' }, over)
    } catch (error) {
      log.error(failure, error)
      return 0
    } finally {
      this.#closePromptOpen = false
    }
  }
}

import {
  type Agent,
  GLOBAL_DAILY_BUDGET_SETTING,
  globalDailyCap,
  type SqliteStore,
  spentToday,
  type TaskEngine,
} from '@velmora/core'
import { isRecord, type Json, textsIn } from '@velmora/ground'
import type { Host, LoginItem, TrayFacility } from '@velmora/platform'
import type { NotificationChoice, SettingsPatch, SettingsView } from '../../shared/bridge/index.ts'
import { mapValues } from '../../shared/mapValues.ts'
import { DEFAULT_STOP_SHORTCUT } from '../../shared/shortcut.ts'
import { SWITCHES, type SwitchName } from '../../shared/switches.ts'
import type { StopShortcut } from '../desktop/shortcut.ts'
import { operatorAgent } from './operator.ts'
import { NOTIFICATION_CHOICES } from './settingsPatch.ts'

export const DESKTOP_SETTING = {
  ...mapValues(SWITCHES, (_, name) => `desktop.${name}`),
  notifications: 'desktop.notifications',
  stopShortcut: 'desktop.stopShortcut',
  backgroundHintShown: 'desktop.backgroundHintShown',
  onboardingCompleted: 'desktop.onboardingCompleted',
  backgroundNoticeMissed: 'desktop.backgroundNoticeMissed',
  damagedDatabase: 'desktop.damagedDatabase',
}
type DesktopSetting = keyof typeof DESKTOP_SETTING

/** Started by the system, Velmora shows no window. */
const LOGIN_ARGS = ['--hidden']

interface SettingsCollaborators {
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'isAutomationEnabled'>
  readonly shortcut: Pick<StopShortcut, 'status' | 'apply' | 'change'>
  readonly login: LoginItem
  readonly tray: Pick<TrayFacility, 'supported'>
  readonly host: Pick<Host, 'installed'>
  /** Whether this installation has been in use, so that it needs no welcome. */
  readonly established: () => boolean
}

/** The settings page's values: desktop settings, the global daily budget and some of the built-in operator's. */
export class SettingsService {
  readonly #with: SettingsCollaborators

  constructor(collaborators: SettingsCollaborators) {
    this.#with = collaborators
  }

  get(): SettingsView {
    const { store, engine, shortcut, tray } = this.#with
    const { autonomy, budget, model } = this.operator()
    return {
      ...mapValues(SWITCHES, (_, name) => this.#isOn(name)),
      defaultAutonomy: autonomy === 'suggest' ? 'suggest' : 'guided',
      taskBudgetUsd: budget.perRunUsd,
      operatorDailyBudgetUsd: budget.perDayUsd,
      globalDailyBudgetUsd: globalDailyCap(store),
      spentTodayUsd: round(spentToday(store, new Date()), 4),
      model: model.model,
      effort: model.effort,
      notifications: this.notifications(),
      launchAtLogin: this.#launchesAtLogin(),
      stopShortcut: shortcut.status(),
      automationEnabled: engine.isAutomationEnabled(),
      hasTray: tray.supported(),
      onboardingCompleted: this.#onboardingCompleted(),
      backgroundNoticeMissed: this.#read('backgroundNoticeMissed') === true,
      damagedDatabase: this.#damagedDatabase(),
    }
  }

  /** What acts outside the program comes first, so that a failure there stores nothing. */
  async update(patch: SettingsPatch): Promise<SettingsView> {
    const { store, shortcut } = this.#with
    const { stopShortcut, launchAtLogin } = patch
    const { accelerator: before, registered } = shortcut.status()
    // The program that had the present one may be gone by now.
    const newShortcut = stopShortcut !== undefined && !(registered && stopShortcut === before)
    if (newShortcut) await shortcut.change(stopShortcut)
    try {
      if (launchAtLogin !== undefined) this.#with.login.set(launchAtLogin, LOGIN_ARGS)
      store.transaction(() => this.#store(patch))
    } catch (error) {
      if (newShortcut) await shortcut.apply(before)
      throw error
    }
    return this.get()
  }

  operator(): Agent {
    return operatorAgent(this.#with.store)
  }

  notifications(): NotificationChoice {
    const stored = this.#read('notifications')
    return NOTIFICATION_CHOICES.find(choice => choice === stored) ?? 'all'
  }

  keepRunning(): boolean {
    return this.#isOn('keepRunningInBackground')
  }

  stopShortcut(): string {
    const stored = this.#read('stopShortcut')
    return typeof stored === 'string' ? stored : DEFAULT_STOP_SHORTCUT
  }

  noteBackgroundNoticeMissed(): void {
    this.#write('backgroundNoticeMissed', true)
  }

  /** True only once ever: at the first time that the window closes to the tray. */
  takeBackgroundHint(): boolean {
    if (this.#read('backgroundHintShown') === true) return false
    this.#write('backgroundHintShown', true)
    return true
  }

  /**
   * An installed build starts with the computer until the user decides otherwise. Each start enters itself anew, since
   * Velmora may have moved to another folder.
   */
  applyLaunchDefault(): void {
    if (!this.#with.host.installed) return
    const isUndecided = this.#read('launchAtLogin') === undefined
    if (!isUndecided && !this.#launchesAtLogin()) return
    try {
      this.#with.login.set(true, LOGIN_ARGS)
    } catch {
      // A system that can't do it must not keep Velmora from starting; the next start tries again.
      return
    }
    if (isUndecided) this.#write('launchAtLogin', true)
  }

  #store(patch: SettingsPatch): void {
    const { store } = this.#with
    const {
      defaultAutonomy,
      taskBudgetUsd,
      operatorDailyBudgetUsd,
      globalDailyBudgetUsd,
      effort,
      ...asTheyAre
    } = patch
    this.#writeAll(asTheyAre)
    if (globalDailyBudgetUsd !== undefined)
      store.setSetting(GLOBAL_DAILY_BUDGET_SETTING, round(globalDailyBudgetUsd, 2))

    if ([defaultAutonomy, taskBudgetUsd, operatorDailyBudgetUsd, effort].every(value => value === undefined))
      return
    const operator = this.operator()
    const { autonomy, budget, model } = operator
    store.upsertAgent({
      ...operator,
      autonomy: defaultAutonomy ?? autonomy,
      budget: {
        ...budget,
        perRunUsd: round(taskBudgetUsd ?? budget.perRunUsd, 2),
        perDayUsd: round(operatorDailyBudgetUsd ?? budget.perDayUsd, 2),
      },
      model: { ...model, effort: effort ?? model.effort },
      updatedAt: new Date().toISOString(),
    })
  }

  /** The first answer is stored, so that it stays the same when the reasons for it go away. */
  #onboardingCompleted(): boolean {
    const stored = this.#read('onboardingCompleted')
    if (typeof stored === 'boolean') return stored
    if (!this.#isEstablished()) return false
    this.#write('onboardingCompleted', true)
    return true
  }

  #damagedDatabase(): SettingsView['damagedDatabase'] {
    const stored = this.#read('damagedDatabase')
    if (!isRecord(stored) || typeof stored.file !== 'string') return null
    return { file: stored.file, lost: textsIn(stored, 'lost') }
  }

  #isEstablished(): boolean {
    try {
      return this.#with.established()
    } catch {
      return false
    }
  }

  #launchesAtLogin(): boolean {
    try {
      const { on, willStart } = this.#with.login.get()
      return on && (willStart || process.platform !== 'win32')
    } catch {
      return this.#isOn('launchAtLogin')
    }
  }

  #isOn(name: SwitchName): boolean {
    const stored = this.#read(name)
    return typeof stored === 'boolean' ? stored : SWITCHES[name].initially
  }

  #read(name: DesktopSetting): Json | undefined {
    return this.#with.store.getSetting(DESKTOP_SETTING[name])
  }

  #write(name: DesktopSetting, value: Json): void {
    this.#with.store.setSetting(DESKTOP_SETTING[name], value)
  }

  #writeAll<Name extends DesktopSetting>(values: Readonly<Partial<Record<Name, Json>>>): void {
    for (const name in values) {
      const value = values[name]
      if (value !== undefined) this.#write(name, value)
    }
  }
}

function round(amount: number, decimals: number): number {
  return Math.round(amount * 10 ** decimals) / 10 ** decimals
}

import type { ObservationStatus } from '@velmora/core/types'
import { mapValues } from '../../../src/shared/mapValues.ts'
import { isObserving } from '../../manage/observation/useObservationStatus.ts'
import { SETTINGS_INDEX } from '../../manage/settings/settingsIndex.ts'
import {
  SETTINGS_SECTIONS,
  settingsRoute,
  settingsSectionLabel,
} from '../../manage/settings/settingsSections.ts'
import type { AppSnapshot } from '../../store/snapshot.ts'
import { appStore } from '../../store/useAppStore.ts'
import { cleanTitle, fuzzyScore, normaliseForSearch, wordsOf } from '../../text/index.ts'
import { activityOf } from '../frame/activity.ts'
import { PAGES } from '../pages.ts'
import { revealAnchor } from '../revealAnchor.ts'
import type { Go } from '../routes.ts'
import { stopShortcutText } from '../stopShortcut.ts'
import type { FoundConversation } from './useConversations.ts'

export const PALETTE_GROUPS = ['Actions', 'Go to', 'Settings', 'Conversations'] as const
export type PaletteGroup = (typeof PALETTE_GROUPS)[number]

export interface PaletteEntry {
  readonly id: string
  readonly label: string
  readonly group: PaletteGroup
  readonly keywords?: string
  /** Shown at the far side: its keys, or where it leads. */
  readonly aside?: string
  /** Why it can't run now. */
  readonly unavailable?: string
  readonly run: () => unknown
}

export interface PaletteActions {
  readonly go: Go
  readonly onNewTask: () => void
  readonly onShortcuts: () => void
}

/** Everything that the palette offers, in the order of an empty search. */
export function paletteEntries(
  snapshot: AppSnapshot,
  observation: ObservationStatus | null,
  actions: PaletteActions,
): readonly PaletteEntry[] {
  return [
    ...actionEntries(snapshot, observation, actions),
    ...viewEntries(snapshot, actions.go),
    ...sectionEntries(actions.go),
    ...settingEntries(actions.go),
  ]
}

/** As many as one looks through. */
const MAX_FOUND = 12

/** The conversations in which every word of the query stands, the latest first. */
export function conversationEntries(
  conversations: readonly FoundConversation[],
  query: string,
  go: Go,
): readonly PaletteEntry[] {
  const words = wordsOf(query)
  if (words.length === 0) return []
  return conversations
    .filter(conversation => words.every(word => ` ${conversation.words}`.includes(` ${word}`)))
    .slice(0, MAX_FOUND)
    .map(({ id, title, taskId }) => ({
      id: `conversation-${id}`,
      label: cleanTitle(title),
      group: 'Conversations',
      run: () => go({ view: 'task', taskId }),
    }))
}

/** Settings appear only in a search, best match first. */
export function searchPalette(entries: readonly PaletteEntry[], query: string): readonly PaletteEntry[] {
  if (!query) return entries.filter(entry => entry.group !== 'Settings')
  return entries
    .map(entry => ({
      entry,
      score: fuzzyScore(query, [entry.label, entry.keywords ?? '', entry.aside ?? '', entry.group]),
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || rank(a.entry) - rank(b.entry))
    .map(({ entry }) => entry)
}

/** Whether an entry has each word of the query, and not only its letters. */
export function isNamed(query: string): (entry: PaletteEntry) => boolean {
  const words = wordsOf(query)
  return ({ label, keywords = '', aside = '', group }) => {
    const text = normaliseForSearch([label, keywords, aside, group].join(' '))
    return words.every(word => text.includes(word))
  }
}

function rank(entry: PaletteEntry): number {
  return PALETTE_GROUPS.indexOf(entry.group)
}

function actionEntries(
  { automationEnabled, settings }: AppSnapshot,
  observation: ObservationStatus | null,
  { go, onNewTask, onShortcuts }: PaletteActions,
): readonly PaletteEntry[] {
  const group = 'Actions'
  const observing = isObserving(observation)
  const stopKeys = stopShortcutText(settings)
  return [
    {
      id: 'new-task',
      label: 'New task',
      group,
      keywords: 'run ask do start compose',
      aside: 'Ctrl+N',
      run: onNewTask,
    },
    automationEnabled
      ? {
          id: 'stop-all',
          label: 'Stop all automation',
          group,
          keywords: 'emergency pause everything halt',
          ...(stopKeys && { aside: stopKeys }),
          run: () => velmora.stopAll(),
        }
      : {
          id: 'resume-all',
          label: 'Turn automation back on',
          group,
          keywords: 'resume start enable',
          run: () => velmora.setAutomationEnabled(true),
        },
    {
      id: 'pair-device',
      label: 'Pair a device…',
      group,
      keywords: 'phone remote mobile pairing code',
      aside: 'Settings → Devices',
      run: () => {
        go(settingsRoute('devices'))
        revealAnchor('pair-device', { click: true, fallback: 'relay' })
      },
    },
    observationEntry(observing, observation?.recording === true),
    {
      id: 'obs-setup',
      label: observing ? '“Learn from how I work” settings' : 'Set up “Learn from how I work”…',
      group,
      keywords: 'observation observe activity privacy consent',
      aside: 'Settings → Privacy',
      run: () => {
        go(settingsRoute('privacy'))
        revealAnchor('observation')
      },
    },
    {
      id: 'replay-welcome',
      label: 'Replay the welcome',
      group,
      keywords: 'onboarding first run tour',
      run: () => appStore.replayWelcome(true),
    },
    {
      id: 'shortcuts',
      label: 'Keyboard shortcuts',
      group,
      keywords: 'keys hotkeys help',
      aside: 'Ctrl+/',
      run: onShortcuts,
    },
  ]
}

function observationEntry(observing: boolean, recording: boolean): PaletteEntry {
  const group = 'Actions'
  if (observing && !recording) {
    return {
      id: 'obs-resume',
      label: 'Resume activity observation',
      group,
      keywords: 'observation recording',
      run: () => velmora.resumeObservation(),
    }
  }
  return {
    id: 'obs-pause',
    label: 'Pause activity observation',
    group,
    keywords: 'observation stop recording privacy',
    ...(!observing && { unavailable: 'Observation is off, so there is nothing to pause.' }),
    run: () => velmora.pauseObservation(null),
  }
}

function viewEntries(snapshot: AppSnapshot, go: Go): readonly PaletteEntry[] {
  const { waiting } = activityOf(snapshot)
  const entries = mapValues(PAGES, ({ palette }, view): PaletteEntry | null => {
    if (!palette) return null
    const count = view === 'needs' && waiting > 0 ? ` (${waiting})` : ''
    return {
      ...palette,
      id: `go-${view}`,
      label: palette.label + count,
      group: 'Go to',
      run: () => go({ view }),
    }
  })
  return Object.values(entries).filter(entry => entry !== null)
}

function sectionEntries(go: Go): readonly PaletteEntry[] {
  return SETTINGS_SECTIONS.map(({ id, label }) => ({
    id: `section-${id}`,
    label: `Settings: ${label}`,
    group: 'Go to',
    keywords: 'settings preferences',
    ...(id === 'general' && { aside: 'Ctrl+,' }),
    run: () => go(settingsRoute(id)),
  }))
}

function settingEntries(go: Go): readonly PaletteEntry[] {
  return SETTINGS_INDEX.map(({ label, section, anchor, keywords }) => ({
    id: `setting-${section}-${anchor}`,
    label,
    group: 'Settings',
    keywords,
    aside: settingsSectionLabel(section),
    run: () => {
      go(settingsRoute(section))
      revealAnchor(anchor)
    },
  }))
}

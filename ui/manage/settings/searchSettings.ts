import { fuzzyScore } from '../../text/index.ts'
import { SETTINGS_INDEX, type SettingsIndexEntry } from './settingsIndex.ts'
import { settingsSectionLabel } from './settingsSections.ts'

/** The settings that fit every word of the query, the best first. */
export function searchSettings(
  query: string,
  labelOf: (section: string) => string = settingsSectionLabel,
): readonly SettingsIndexEntry[] {
  return SETTINGS_INDEX.map(entry => ({
    entry,
    score: fuzzyScore(query, [entry.label, entry.keywords, labelOf(entry.section)]),
  }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ entry }) => entry)
}

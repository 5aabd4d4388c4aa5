import { normalizeLabel, withoutShortcut, withoutSigns } from './phrases.ts'
import { UNDOES } from './words/index.ts'

/** Whether a button of this name takes back what was just done. Most can be pressed only for some seconds. */
export function undoesLastStep(name: string): boolean {
  return UNDOES(withoutSigns(normalizeLabel(withoutShortcut(name.trim()))))
}

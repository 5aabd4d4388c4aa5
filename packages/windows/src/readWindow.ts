import { isRecord, type Json, textIn } from '@velmora/ground'
import type { HelperWindow } from './records.ts'

/** A window in an answer of the helper; nothing when there is none. */
export function readWindow(value: Json | undefined): HelperWindow | undefined {
  if (!isRecord(value) || textIn(value, 'hwnd') === '') return undefined
  const processName = textIn(value, 'processName')
  const focusClass = textIn(value, 'focusClass')
  return {
    hwnd: textIn(value, 'hwnd'),
    ...(processName && { processName }),
    title: textIn(value, 'title'),
    className: textIn(value, 'className'),
    ...(focusClass && { focusClass }),
    minimized: value.minimized === true,
    record: value,
  }
}

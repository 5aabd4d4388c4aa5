import { isWindows } from '@velmora/ground'

/**
 * Why Windows would read a path as something other than a plain file or folder. Takes the path as it was given and
 * as it was resolved; on other systems there is nothing to refuse.
 */
export function windowsPathRefusal(raw: string, resolved: string): string | undefined {
  if (!isWindows()) return undefined
  for (const form of [raw, resolved]) {
    if (/^[\\/]{2}[?.][\\/]/.test(form)) return 'device paths (\\\\?\\, \\\\.\\) are not allowed.'
    if (withoutDrive(form).includes(':')) return 'alternate data streams ("name:stream") are not allowed.'
  }
  const device = resolved.split(/[\\/]+/).find(segment => DOS_DEVICE.test(segment))
  return device && `"${device}" is a reserved device name.`
}

/** Whether a path leads to a network share. */
export function isUnc(path: string): boolean {
  return /^[\\/]{2}[^\\/?.]/.test(path)
}

export function withoutDrive(path: string): string {
  return path.replace(/^[A-Za-z]:/, '')
}

/** Windows drops blanks at the end of a name. */
const DOS_DEVICE = /^(?:con|prn|aux|nul|conin\$|conout\$|com[1-9]|lpt[1-9]) *(?:\..*)?$/is

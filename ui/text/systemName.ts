import type { AppInfo } from '../../src/shared/bridge/index.ts'

/** What sentences call the operating system: by its name where all of them are written for it, else in general. */
export function systemName(info: Pick<AppInfo, 'platform'> | null): 'Windows' | 'your system' {
  return info?.platform === 'win32' ? 'Windows' : 'your system'
}

import type { AppSnapshot } from '../store/snapshot.ts'

/** What keeps the user's secrets on this computer; on Windows each sentence has its own words for it. */
export function storageName({ info, apiKey }: AppSnapshot, onWindows: string): string {
  return info?.platform === 'win32' || !apiKey ? onWindows : apiKey.storage.label
}

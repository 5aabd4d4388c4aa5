import { systemName } from '../text/index.ts'
import type { AppSnapshot } from './snapshot.ts'

/** What keeps the user's secrets on this computer; on Windows each sentence has its own words for it. */
export function storageName({ info, apiKey }: AppSnapshot, onWindows: string): string {
  const system = systemName(info)
  return system === 'Windows' ? onWindows : (apiKey?.storage.label ?? `${system}’s protected storage`)
}

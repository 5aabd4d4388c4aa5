import type { AppEvent } from '../../../src/shared/bridge/index.ts'

export function devicesChanged({ type }: AppEvent): boolean {
  return type === 'devices.changed'
}

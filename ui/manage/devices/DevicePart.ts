import type { DeviceView } from '../../../src/shared/bridge/index.ts'

/** What the parts of the card work with: one change at a time, its failure shown at the card's end. */
export interface DevicePart {
  readonly device: DeviceView
  readonly busy: boolean
  change(request: () => Promise<readonly DeviceView[]>): Promise<void>
}

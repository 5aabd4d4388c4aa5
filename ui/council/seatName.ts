import type { CouncilSeat } from '../../src/shared/bridge/index.ts'

/** The model behind a perspective; its label names both. */
export function modelName(seat: CouncilSeat | undefined): string | undefined {
  return seat?.label.split(' · ')[1]
}

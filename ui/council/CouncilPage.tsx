import './council.css'
import type { ScreenProps } from '../app/ScreenProps.ts'
import { CouncilDetail } from './CouncilDetail.tsx'
import { CouncilStart } from './CouncilStart.tsx'

/** A question to several models: put to them here, and followed to its verdict. */
export function CouncilPage({ route: { councilId } }: ScreenProps) {
  return councilId ? <CouncilDetail key={councilId} councilId={councilId} /> : <CouncilStart />
}

import type { BrowserSession } from '../session/BrowserSession.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { PageServer } from './PageServer.ts'

/** What comes before a step changes nothing, whatever becomes of it. */
export const LOOK = { readOnly: true, timeoutMs: 20_000 } as const

interface Page {
  readonly session: BrowserSession
  readonly server: PageServer
}

/** Reads the whole page, with the hints of these elements; nothing when a dialog keeps it from being read. */
export async function readPage(
  { session, server }: Page,
  named: readonly string[],
  signal: AbortSignal,
): Promise<PageReading | null> {
  const { answer, facts } = await server.read(named, { signal, ...LOOK })
  return session.apply('browser_snapshot', answer, {}, facts).reading
}

/** The next step is judged by what this one left. Another page, which is given all the same, has to be read first anyway. */
export async function readAgain(page: Page, signal: AbortSignal): Promise<PageReading | null> {
  const { session } = page
  if (!(session.reading() || session.hasMoved) || session.modalState()) return null
  // What was done is done, whatever becomes of the look.
  const reading = await readPage(page, [], signal).catch(() => null)
  if (session.reading()) session.judgeBy(reading)
  return reading
}

import { defaultRedactor, messageOf } from '@velmora/ground'
import type { Platform } from '@velmora/platform'
import { writeResult } from '../smoke/writeResult.ts'

interface Surroundings {
  readonly platform: Pick<Platform, 'dialogs'>
  /** Where the result of a self-check goes; null in an ordinary start. */
  readonly smokeFile: string | null
  /** Absent when the start failed before there was a log. */
  readonly logFile?: string
}

/** Tells the user that the application could not start. A self-check has nobody to tell, so its result says it. */
export async function reportStartupFailure(
  error: unknown,
  { platform, smokeFile, logFile }: Surroundings,
): Promise<void> {
  const message = defaultRedactor.redact(messageOf(error))
  try {
    if (smokeFile !== null)
      return writeResult(smokeFile, { ok: false, rendererLoaded: false, providers: [], error: message })
    const text = logFile ? `${message}\n\nThe log has the details: ${logFile}` : message
    await platform.dialogs.errorBox('Velmora could not start', text)
  } catch {
    // The exit code still tells, and the log where there is one.
  }
}

import { defaultRedactor, isDiskFault, type Logger, messageOf, UserError } from '@velmora/ground'
import { noArgs } from '@velmora/ground/validate'
import type { Channels, Off, Sender } from '@velmora/platform'
import {
  BRIDGE_METHODS,
  type BridgeMethod,
  type IpcResult,
  REQUEST_CHANNEL_PREFIX,
} from '../../shared/bridge/index.ts'

/** The page's methods as the main process answers them: the arguments are unchecked, the answers typed. */
export type Handlers<Methods> = {
  readonly [Name in keyof Methods]: Methods[Name] extends (...args: never) => Promise<infer Answer>
    ? (...args: unknown[]) => Answer | Promise<Answer>
    : never
}

/** What one service adds to the bridge. */
export type BridgeFamily = { readonly [Method in BridgeMethod]?: (...args: unknown[]) => unknown }

interface BridgeGate {
  readonly channels: Pick<Channels, 'answer'>
  /** The id of the main window's page, while there is a window. */
  readonly mainPage: () => string | undefined
  /** Whether an address is one that the interface is served from. */
  readonly isUiUrl: (address: string) => boolean
  readonly log: Pick<Logger, 'warn'>
}

const ARGUMENT_COUNTS: Readonly<Record<string, number>> = BRIDGE_METHODS
const MAX_ARGUMENTS = 4
const MAX_ERROR = 600
const UNSAVED = 'This could not be saved. Check that the disk has room, then try again.'

/**
 * Answers the page's requests: those of the given families, and all others by saying that their service isn't there.
 * Every request gets an envelope; none sees an exception.
 */
export function registerIpc(gate: BridgeGate, families: readonly BridgeFamily[]): Off {
  const built = families.flatMap(family => Object.entries(family))
  const names = new Set(built.map(([method]) => method))
  const missing = Object.keys(BRIDGE_METHODS).filter(method => !names.has(method))
  const registered = [...built, ...missing.map(method => [method, refuseMissing] as const)].map(
    ([method, handler]) =>
      gate.channels.answer(`${REQUEST_CHANNEL_PREFIX}${method}`, (from, ...args) =>
        answer(gate, method, handler, from, args),
      ),
  )
  return () => {
    for (const off of registered) off()
  }
}

function refuseMissing(): never {
  throw new UserError('This part of Velmora is not running. Restart Velmora to try again.')
}

async function answer(
  gate: BridgeGate,
  method: string,
  handler: (...args: unknown[]) => unknown,
  from: Sender,
  args: readonly unknown[],
): Promise<IpcResult> {
  if (!isTrusted(gate, from))
    return refusal('This request did not come from the Velmora window, so it was refused.')
  if (args.length > MAX_ARGUMENTS) return refusal('Too many arguments.')
  try {
    if (ARGUMENT_COUNTS[method] === 0) noArgs(args)
    const value = await handler(...args)
    return value === undefined ? { ok: true } : { ok: true, value }
  } catch (error) {
    const text = plainError(error)
    if (error instanceof UserError) return refusal(text)
    gate.log.warn(`ipc ${method} failed: ${text}`)
    return refusal(isDiskFault(error) ? UNSAVED : text)
  }
}

/** Only the top frame of the main window's page, and only while it shows the interface. */
function isTrusted({ mainPage, isUiUrl }: BridgeGate, { page, frame }: Sender): boolean {
  return page === mainPage() && frame?.top === true && isUiUrl(frame.address)
}

function refusal(error: string): IpcResult {
  return { ok: false, error }
}

/** What the page may read of an error: no secrets, and not too long. */
function plainError(error: unknown): string {
  return defaultRedactor.redact(messageOf(error)).slice(0, MAX_ERROR) || 'Something went wrong.'
}

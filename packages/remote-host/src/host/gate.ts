import {
  COMMAND_PERMISSION,
  type CommandResult,
  type CommandType,
  isCommandType,
  type SignedCommand,
  verifyCommand,
} from '@velmora/protocol'
import type { DeviceSession, HostContext } from './HostContext.ts'

type Gate =
  | { readonly ok: true; readonly type: CommandType }
  | { readonly ok: false; readonly result: CommandResult | Promise<CommandResult> }

/** Also for a command that had to wait, and whose device lost its access meanwhile. */
export const REMOVED = refused('this device has been removed', 'revoked')

/**
 * Whether a device may have this done, now and once. A forged command uses up neither counter nor nonce, and one that
 * comes again, in whichever session, gets the answer that it got before.
 */
export async function passGate(host: HostContext, from: DeviceSession, signed: SignedCommand): Promise<Gate> {
  const { deviceId, key, replay } = from
  if (!host.deviceOf(from)) return REMOVED
  if (!(await verifyCommand(key, signed, { hostId: host.hostId, deviceId })))
    return refused('command signature invalid', 'bad_signature')
  // The signature took a moment, in which the owner may have removed the device.
  if (!host.deviceOf(from)) return REMOVED
  const earlier = host.orders.earlier(signed)
  const fresh = earlier ? undefined : replay.check(signed.counter, signed.nonce, signed.issuedAt)
  if (earlier?.kind === 'other order') return refused('duplicate command (nonce seen)', 'replay')
  if (fresh?.ok === false) return refused(fresh.reason, 'replay')
  const { type } = signed.command
  if (!isCommandType(type)) return refused('unknown command')
  const needed = COMMAND_PERMISSION[type]
  if (!host.registry.get(deviceId)?.permissions.includes(needed))
    return refused(`this device lacks the "${needed}" permission`, 'forbidden')
  if (earlier?.kind === 'answered') return { ok: false, result: earlier.result }
  return { ok: true, type }
}

function refused(error: string, code?: string): { readonly ok: false; readonly result: CommandResult } {
  return { ok: false, result: { ok: false, error, ...(code && { code }) } }
}

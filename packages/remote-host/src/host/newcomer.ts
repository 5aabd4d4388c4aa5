import { plainLine } from '@velmora/ground'
import type { DeviceRecord } from '../DeviceRegistry.ts'
import { DEVICE_LIMITS } from '../deviceLimits.ts'

/** A device that asks for access, as it presents itself. */
export type Newcomer = Pick<DeviceRecord, 'id' | 'name' | 'platform' | 'publicKey'>

interface Introduction extends Omit<Newcomer, 'id'> {
  readonly deviceId: string
}

/**
 * The device's own words stand in the question that the owner answers, beside the code or the fingerprint to compare:
 * a line of their own there could pass for another one.
 */
export function newcomerOf({ deviceId, name, platform, publicKey }: Introduction): Newcomer {
  const told = (text: unknown) => plainLine(String(text)).slice(0, DEVICE_LIMITS.name)
  return { id: deviceId, name: told(name), platform: told(platform), publicKey }
}

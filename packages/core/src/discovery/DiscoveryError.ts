import { UserError } from '@velmora/ground'

/** Something about the work profile or its suggestions can't be done as it was asked. */
export class DiscoveryError extends UserError {
  override readonly name = 'DiscoveryError'
}

import { UserError } from '@velmora/ground'

/** A connection can't be set up or changed as it was asked. */
export class ConnectionError extends UserError {
  override readonly name = 'ConnectionError'
}

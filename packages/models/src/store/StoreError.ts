import { UserError } from '@velmora/ground'

/** Why the model files can't be changed so. */
export class StoreError extends UserError {
  override readonly name = 'StoreError'
  readonly code: 'folder' | 'in_use' | 'not_installed' | 'cancelled' | 'integrity'

  constructor(code: StoreError['code'], message: string) {
    super(message)
    this.code = code
  }
}

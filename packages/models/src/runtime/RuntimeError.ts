import { UserError } from '@velmora/ground'

/** Why llama.cpp can't be installed or used. */
export class RuntimeError extends UserError {
  override readonly name = 'RuntimeError'
  readonly code: 'unsupported' | 'not_installed' | 'in_use' | 'extract_failed' | 'check_failed'

  constructor(code: RuntimeError['code'], message: string) {
    super(message)
    this.code = code
  }
}

/** A local model that can't answer. Other computers that asked for it get the code too. */
export class EngineError extends Error {
  override readonly name: string = 'EngineError'
  readonly code: 'engine_failed' | 'not_ready' | 'bad_response'

  constructor(code: EngineError['code'], message: string, options?: ErrorOptions) {
    super(message, options)
    this.code = code
  }
}

/** The start of a server ended because somebody stopped it: no failure of the model or the computer. */
export class ServerStopped extends EngineError {
  override readonly name = 'ServerStopped'

  constructor() {
    super('engine_failed', 'llama-server stopped while loading.')
  }
}

export interface ModelChoice {
  readonly modelId: string
  readonly variantId: string
}

/** The models that run on this computer. */
export interface AiStatus {
  readonly server: {
    readonly state: 'stopped' | 'starting' | 'ready' | 'error'
    readonly modelId: string | null
    readonly variantId: string | null
  }
  readonly models: readonly { readonly id: string; readonly name: string; readonly builtIn: boolean }[]
  readonly installed: readonly (ModelChoice & { readonly name: string })[]
  readonly selected: ModelChoice | null
  readonly tasks: readonly {
    readonly phase: 'downloading' | 'done' | 'paused' | 'error'
    readonly label: string
    readonly bytes: number
    readonly total: number
  }[]
}

export interface ModelMethods {
  getAiStatus(): Promise<AiStatus>
  loadModel(modelId: string, variantId: string): Promise<AiStatus>
}

/**
 * What the page's frame reads of services that have a page of their own: agents, local models, serving other
 * devices, updates, the live interface, the council and performance.
 */

export interface AgentSummary {
  readonly id: string
  readonly name: string
  readonly enabled: boolean
}

export interface ModelChoice {
  readonly modelId: string
  readonly variantId: string
}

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

export interface NodeStatus {
  readonly enabled: boolean
  readonly state: 'off' | 'waiting' | 'connecting' | 'connected' | 'offline' | 'error'
  readonly reason: string
}

export interface UpdateStatus {
  /** Updates are looked for without being asked. */
  readonly automatic: boolean
  readonly canInstall: boolean
  readonly state: { readonly phase: string; readonly version?: string }
  readonly notice:
    | { readonly kind: 'updated'; readonly from: string; readonly to: string }
    | {
        readonly kind: 'not_installed'
        readonly from: string
        readonly to: string
        readonly canRetry: boolean
      }
    | null
}

export interface UiStatus {
  readonly build: number
  readonly bridge: number
  readonly source: 'bundled' | 'downloaded' | 'dev'
  /** A newer interface build that waits for a reload. */
  readonly pending: number | null
}

export interface PerfView {
  readonly samples: readonly { readonly at: number; readonly cpu: number; readonly gpu: number | null }[]
  readonly models: readonly { readonly nowTps: number | null }[]
}

export interface ObservationStatus {
  readonly enabled: boolean
  readonly consentCurrent: boolean
  readonly recording: boolean
}

export interface FrameMethods {
  listAgents(): Promise<readonly AgentSummary[]>
  getAiStatus(): Promise<AiStatus>
  loadModel(modelId: string, variantId: string): Promise<AiStatus>
  getNodeStatus(): Promise<NodeStatus>
  setAcceptRemote(on: boolean): Promise<NodeStatus>
  getUpdateStatus(): Promise<UpdateStatus>
  installUpdate(): Promise<UpdateStatus>
  dismissUpdateNotice(): Promise<UpdateStatus>
  getUiStatus(): Promise<UiStatus>
  uiReady(): Promise<void>
  reloadUi(): Promise<void>
  startCouncil(input: { readonly question: string }): Promise<{ readonly id: string }>
  getPerf(): Promise<PerfView>
  getObservationStatus(): Promise<ObservationStatus>
  pauseObservation(minutes: number | null): Promise<ObservationStatus>
  resumeObservation(): Promise<ObservationStatus>
}

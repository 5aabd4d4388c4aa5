import type { AiStatus, DownloadPlan, ModelsFolderPreview, ModelsFolderView } from '@velmora/models/types'

export type {
  AiStatus,
  Backend,
  CompanionView,
  DownloadFailure,
  DownloadPlan,
  DownloadTaskView,
  Fit,
  GpuLayers,
  HardwareView,
  InstalledModelView,
  LicenseView,
  ModelChoice,
  ModelsFolderPreview,
  ModelsFolderView,
  ModelView,
  RecommendationView,
  RecommendedModel,
  RuntimeView,
  ServerState,
  ServerView,
  TryChatEvent,
  VariantView,
} from '@velmora/models/types'
export { MAX_COMPANIONS, MAX_TRY_PROMPT } from '@velmora/models/types'

/** A page about a model, or about the program that runs all of them. */
export type AiLink = 'upstream' | 'license' | 'runtime'

/** The models that run on this computer. What changes them answers with the new status; `ai.status` tells the rest. */
export interface ModelMethods {
  getAiStatus(): Promise<AiStatus>
  refreshHardware(): Promise<AiStatus>

  /** Says what a download takes; the plan's token starts it. */
  planModelDownload(modelId: string, variantId: string): Promise<DownloadPlan>
  planRuntimeInstall(): Promise<DownloadPlan>
  startAiDownload(token: string, acceptLicense: boolean): Promise<AiStatus>
  cancelAiDownload(key: string): Promise<AiStatus>
  retryAiDownload(key: string): Promise<AiStatus>
  dismissAiDownload(key: string): Promise<AiStatus>
  /** Offers the builds again that did not start here. */
  retryRuntimeBuilds(): Promise<AiStatus>

  /** Answers when the model runs. */
  loadModel(modelId: string, variantId: string): Promise<AiStatus>
  setModelAutostart(enabled: boolean): Promise<AiStatus>
  stopModel(): Promise<AiStatus>
  loadCompanionModel(modelId: string, variantId: string): Promise<AiStatus>
  stopCompanionModel(modelId: string, variantId: string): Promise<AiStatus>
  removeModel(modelId: string, variantId: string): Promise<AiStatus>
  /** Answers when the whole file was read. */
  verifyModel(modelId: string, variantId: string): Promise<AiStatus>

  /** The answer follows as `ai.chat` events, of which the first may come before this does. */
  tryModel(prompt: string): Promise<{ readonly chatId: string }>
  cancelTry(chatId: string): Promise<void>
  /** Opens the page in the user's browser; "runtime" needs no model. */
  openAiLink(link: AiLink, modelId?: string): Promise<void>

  getModelsFolder(): Promise<ModelsFolderView>
  /** Takes away what earlier downloads and versions left. */
  removeModelLeftovers(): Promise<AiStatus>
  /** Lets the user pick a folder, which `applyModelsFolder` then takes. Null when nothing was picked. */
  chooseModelsFolder(): Promise<ModelsFolderPreview | null>
  applyModelsFolder(options: ModelsFolderOptions): Promise<AiStatus>
}

export interface ModelsFolderOptions {
  /** Takes the model files along. */
  readonly move: boolean
  /** Goes back to the usual folder in place of the picked one. */
  readonly reset?: boolean
}

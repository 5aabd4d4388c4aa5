/** How the models are reached, for others who talk to them. */
export { askAnthropic } from './anthropicModel.ts'
export { idOf } from './CodeModels.ts'
export { askLocal, NO_THINKING } from './localModel.ts'
export { failureIn, ServiceRefusal, sse } from './request.ts'

// The one way to ask a model, on this computer or Anthropic's. `ask` gives its answer, whole or piece by piece; what
// goes wrong is a `ModelFailure`. The engine asks through its own `ModelProvider`, of which there are two here. Each
// service's format and each model's peculiarities are known in `anthropic` and `local`, and nowhere else.

export type * from './Answer.ts'
export * from './anthropic/AnthropicProvider.ts'
export { explainAnthropicError } from './anthropic/anthropicErrors.ts'
export type { AnthropicTarget } from './anthropic/askAnthropic.ts'
export * from './ask.ts'
export { askLocal, type ChatRequest, fillIn, NO_THINKING, streamLocal } from './local/askLocal.ts'
export type { LocalAnswer } from './local/chatAnswer.ts'
export { exceedsContext, explainLocalError, roomTakenBy } from './local/localErrors.ts'
export { metricsOf } from './local/metricsOf.ts'
export * from './local/OpenAICompatibleProvider.ts'
export { ModelFailure } from './ModelFailure.ts'
export type { Question } from './Question.ts'

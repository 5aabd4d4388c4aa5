// Asks models and reads what they answer. `streamLocal` and `streamAnthropic` give an answer piece by piece, which
// `listen` puts together; `askLocal` and `askAnthropic` give it whole, with the tools that the model calls. Each answer
// tells why it ended and what it used (`Answer.ts`). What goes wrong is a `ModelFailure`.

export type * from './Answer.ts'
export { type AnthropicTarget, askAnthropic, streamAnthropic } from './anthropic.ts'
export { type AnswerListener, listen } from './listen.ts'
export { askLocal, fillIn, type LocalAnswer, NO_THINKING, streamLocal } from './local.ts'
export { ModelFailure } from './ModelFailure.ts'
export { thoughtsApart } from './thoughtsApart.ts'

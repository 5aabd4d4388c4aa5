/** How many models run beside the main one. */
export const MAX_COMPANIONS = 3
/** The longest question to try a model with, in characters. */
export const MAX_TRY_PROMPT = 4_000

/** How many characters the page may send to the code workspace. */
export const CODE_LIMITS = {
  projectName: 80,
  /** One message of the conversation, and the selection that goes with it. */
  message: 60_000,
  /** How the selected code should change. */
  instruction: 4_000,
} as const

/** How many characters around the cursor a completion is made from. */
export const COMPLETION_CONTEXT = { before: 6_000, after: 2_000 } as const

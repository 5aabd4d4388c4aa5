export interface FailureWords {
  /** What happened, for somebody who knows no more than what they asked for. */
  readonly what: string
  /** What exactly was said about it. */
  readonly detail?: string
  /** The model won't do it, however often it is asked. */
  readonly refused?: boolean
}

/** The engine's reason for a failed task, told to the user. */
export function failureWords(error: string): FailureWords {
  const [refusal, why] = /^The model declined to continue this task[^.]*\.(.*)/s.exec(error) ?? []
  if (refusal) return { what: `The model declined to do this.${why}`, refused: true }
  const [, source, detail] = /^(Model request failed|Internal error): (.+)/s.exec(error) ?? []
  if (!source || !detail) return { what: error }
  const what =
    source === 'Internal error'
      ? 'Something went wrong inside Velmora.'
      : 'The model’s service couldn’t take what Velmora sent it.'
  return { what, detail }
}

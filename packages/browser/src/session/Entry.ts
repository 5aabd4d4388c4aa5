/** What was typed or chosen on a page. */
export interface Entry {
  /** What its field was called, if anything. */
  readonly label: string
  readonly value: string
  /** The field, by its reference. */
  readonly ref: string
  /** What stood there. Only the rest is new. */
  readonly before?: string | undefined
}

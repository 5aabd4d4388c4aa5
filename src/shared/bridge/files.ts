/** What files held before a step replaced or deleted them. */
export interface EarlierFileView {
  readonly files: number
  /** It was put back. */
  readonly isBack: boolean
  /** That took the place of something else, which is kept in its stead. */
  readonly canUndo: boolean
  readonly until: string
}

/** What came into the files since the step, and would go if what they held before took its place. */
export interface LaterTextView {
  readonly value: string
  /** To be given back by the user who agrees to that. */
  readonly version: string
}

export interface FileMethods {
  /** Nothing once it is no longer kept. */
  earlierFile(toolCallId: string): Promise<EarlierFileView | null>
  /** Puts it back, or undoes that. Does nothing where later text would go that the user hasn't agreed to. */
  putBack(toolCallId: string, agreed: string | null): Promise<EarlierFileView | LaterTextView>
}

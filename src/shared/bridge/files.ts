/** What a file held before a step replaced or deleted it. */
export interface EarlierFileView {
  /** It was put back. */
  readonly isBack: boolean
  /** That took the place of something else, which is kept in its stead. */
  readonly canUndo: boolean
  readonly until: string
}

export interface FileMethods {
  /** Nothing once it is no longer kept. */
  earlierFile(toolCallId: string): Promise<EarlierFileView | null>
  /** Puts it back, or undoes that. */
  putBack(toolCallId: string): Promise<EarlierFileView>
}

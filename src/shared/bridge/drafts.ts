/** What the user has begun to write, by the place where they did. Only the page knows what each place holds. */
export type Drafts = Readonly<Record<string, unknown>>

export interface DraftMethods {
  /** Of all places whose names start so. */
  listDrafts(start: string): Promise<Drafts>
  /** Keeps what was begun there in place of what was there before; null ends it. Done when it can't be lost. */
  keepDraft(place: string, draft: unknown): Promise<void>
}

/** Every text box of the page keeps its text at a place that starts so. */
export const BOXES = 'box/'

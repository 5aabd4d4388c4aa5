import type { ConsequenceClass } from '../verdict.ts'

/**
 * All that has to be known of a language for its buttons, links and fields to be judged. Commas part the entries of a list.
 * Those of all languages are searched together, so a word that means something else in another one doesn't belong here.
 */
export interface LanguageWords {
  /** As browsers call the language: "de". */
  readonly locale: string
  /** Join two names into one: "Choose and reserve". */
  readonly joints: string
  /**
   * What buttons, menu items and links that act are called when all they do is look, open, filter, close, or change a
   * draft. "…" stands for any words, or without a blank beside it for any letters; "*" for one of the names here, as a menu
   * is opened without consequences, and a door isn't. Whatever isn't here is tried. A name that is missing costs a question where the
   * site is sent what `commands.ts` doesn't know, or may keep it in the browser first. One that is too wide costs more:
   * `isHarmlessName.test.ts` measures both.
   */
  readonly harmless: string
  /** Begin to sign in by an account elsewhere, or by a mail, for which "*" stands: "Continue with Google". */
  readonly signIns: string
  /** Sound like what opens something, but many a program makes such a thing as soon as they are pressed. */
  readonly madeAtOnce: string
  /** Leave a form or a dialog, or call off what they stand beside. */
  readonly leaves: string
  /** Say no to a question. */
  readonly declines: string
  /** Ask whether one is sure of what a button says already, and tell nothing more of it. */
  readonly assures: string
  /** Take the last step back, as programs offer for a few seconds. Some call it as they call leaving a dialog. */
  readonly undoes: string
  /** As harmless, but not where the next page may be the order, nor as the answer to a question. */
  readonly next: string
  /** Begin the names of what else goes on with whatever the page is about. */
  readonly goesOn: string
  readonly grave: GraveWords
  /** What a button, or another thing to press, announces beside the words that are always grave. */
  readonly announces: Readonly<Record<ConsequenceClass, string>>
  /** What else a list or a box may do as soon as something is chosen or ticked there. */
  readonly decides: string
  /**
   * Begin the text of a link that does something as soon as it is followed, as those in mails do, whose addresses tell nothing.
   * The words that are always grave needn't be here.
   */
  readonly linkActions: string
  /**
   * By what a site in this language is told what to do: "/termine/loeschen.php?id=7". Missing for English, which programs speak
   * whatever their users do: `commands.ts` has its words.
   */
  readonly commands?: CommandWords
  /** Do whatever the form around them is about. */
  readonly apply: string
  /** Say of a form that it only chooses what is shown, and in which language. */
  readonly view: string
  /** Mark a page as part of a checkout, or a button that leads to one. */
  readonly checkout: string
  /** Say of a number that it is all that a purchase costs. */
  readonly total: string
  /** What a product is chosen by, such as its colour. */
  readonly variants: string
  /** Mark a field for secrets, codes, or card and bank details. */
  readonly secrets: string
  /** Names that ask for a secret only where the field takes nothing but digits. */
  readonly codes: string
  /** Folders of every mailbox that have no name of a button, as "Archive" is one. */
  readonly folders: string
  /** Mark a field in which pressing Enter only searches. */
  readonly search: string
  readonly consent: ConsentWords
}

/** So grave that a button with one of them is never harmless: "View & buy". */
export interface GraveWords {
  readonly buys: string
  readonly deletes: string
  readonly publishes: string
  readonly sends: string
  /** Grave on a button. A link called so may lead to a form that does it. Missing where harmless names hold the word. */
  readonly comments?: string
  /** Grave on a button, and where something is dropped. Elsewhere they are folders, and headings of a form. */
  readonly bins: string
  readonly passwords: string
}

/** What the buttons of consent banners are made of. "…" stands for any ending of a word. */
export interface ConsentWords {
  /** Stand in the text of such a banner, also within a word. */
  readonly cookies: string
  readonly refusing: string
  readonly besideRefusing: string
  readonly necessary: string
  /** Beside a refusing or a necessary word. */
  readonly beside: string
  readonly closing: string
  /** Open the choices, or stand beside a closing word. */
  readonly opening: string
}

/**
 * For the rows of the same names in `commands.ts`, which tell what each does. "…" stands for any letters. Many sites write words
 * without their accents, or in Latin letters.
 */
export type CommandWords = Readonly<Record<SpokenCommand, string>>

export type SpokenCommand =
  | 'transfers'
  | 'deletes'
  | 'publishes'
  | 'approves'
  | 'empties'
  | 'starts'
  | 'buys'
  | 'saves'
  | 'shows'
  | 'edits'
  | 'adds'
  | 'copies'
  | 'changes'

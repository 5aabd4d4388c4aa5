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
   * is opened without consequences, and a door isn't. Whatever isn't here is tried, so a name that is missing costs a second,
   * or a question where a site sends something for every press. One that is too wide costs more: `isHarmlessName.test.ts`
   * measures both.
   */
  readonly harmless: string
  /** Leave a form or a dialog, or call off what they stand beside. */
  readonly leaves: string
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
  /** A link names an action only when its text begins with it: "Book a demo" merely leads somewhere. */
  readonly linkActions: Readonly<Record<ConsequenceClass, string>>
  readonly addresses: AddressWords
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
 * By what the address of a site in this language tells what asking for it does: "/termine/loeschen.php?id=7". Many write words
 * without their accents, or in Latin letters.
 */
export interface AddressWords {
  /** Make an address act wherever they stand in a word of it. */
  readonly stems: Readonly<Record<'purchase' | 'delete' | 'publish' | 'communicate', string>>
  /**
   * Make an address act only as words of their own, and not in a title such as "how-to-stop-smoking". A path needs a number
   * beside them: "/mail/trash" is a folder.
   */
  readonly words: Readonly<Record<'delete' | 'communicate', string>>
  /** Act as the value of a parameter. A link that ends so leads to a form: "/jobs/7/apply". */
  readonly told: Readonly<Record<'purchase' | 'communicate', string>>
  /** Say that an address only shows something. */
  readonly shows: string
  /** Say that it shows a form to fill in. What is sent to such an address does it. */
  readonly forms: string
  /** So do these, unless the address also brings what its site knows its own links by. */
  readonly adds: string
}

import { isRecord, type Json, type JsonRecord, parseJson, recordsIn, textIn, textsIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText } from './answerSections.ts'
import type { DrawnRows } from './drawnRows.ts'

/** What a page's code says of an element beside its outline. */
export interface ElementFacts {
  /**
   * Of a field: "secret" for passwords and the like, "digits" where it takes nothing else, and the kind that tells how it
   * must be filled, such as "date". Of a formatted text: "editable", and "framed" when it stands in a frame of its own.
   * Of the label of a box that can't be clicked itself: "checkbox" or "radio", and "checked". Of a button: "opens" when it
   * says that it opens a menu or a part of the page. Of what stands in an editor of code: "code". Of all of them and of what
   * a step presses: "form=2", the form that it sends, and "submitted" when that has a button for it.
   */
  readonly marks: readonly string[]
  /** What a field holds now; null for what is no field. */
  readonly value: string | null
}

const KEEPERS = ['page', 'worker', 'opener', 'nobody'] as const
type Keeper = (typeof KEEPERS)[number]

/** What a page tells beside its outline. */
export interface PageFacts {
  /** Tells the document from any other, also from the same one opened anew. */
  readonly document: string
  /** It came for the very request that asked for it, and not from where that had sent the browser on to. */
  readonly isAnswer: boolean
  /** Where the document is, without the place in it. Many a page changes it by itself. */
  readonly address: string
  /** As it shows on the page's tab, without the number of what is new: that changes while the user decides. */
  readonly title: string
  readonly elements: ReadonlyMap<string, ElementFacts>
  /** Where links stand that send something when they are pressed, or ask whether they should. */
  readonly acting: readonly string[]
  /** Where links stand that send something as a form would. */
  readonly posting: readonly string[]
  /** The addresses of links that only go to another place on the page. */
  readonly jumping: readonly string[]
  /** The cells of tables that are pressed by themselves. */
  readonly cells: readonly string[]
  /** The page put other elements into the place of some while it was read. */
  readonly isChanging: boolean
  /** By reference what long texts were when their page came, if that was another text. */
  readonly firstTexts: ReadonlyMap<string, string>
  /** What shows when the mouse rests on an element. */
  readonly hints: ReadonlyMap<string, string>
  /** By reference what the page's code calls the pictures on them: "ClearIcon". */
  readonly icons: ReadonlyMap<string, string>
  /** Where rows stand that only their looks show to be selected. */
  readonly selected: readonly string[]
  /** By place the addresses of links that call themselves buttons. */
  readonly addressed: ReadonlyMap<string, string>
  /** Where links stand that only their looks show to be tabs. */
  readonly tabs: readonly string[]
  /** Where boxes stand that only their looks show to be dialogs. */
  readonly dialogs: readonly string[]
  /** Where boxes stand that were ticked when their page came. */
  readonly preset: readonly string[]
  /** Where buttons stand that only their looks show to be boxes to tick: empty squares. */
  readonly boxes: readonly string[]
  /** By place what is written on buttons and the like that the outline has no name for. */
  readonly shown: ReadonlyMap<string, string>
  /** What stands in fields that don't show, as on another tab of a form. */
  readonly hidden: readonly string[]
  /** What buttons and the like say that only their looks show to be chosen. */
  readonly chosen: readonly string[]
  /** It has a form without anything to fill in, which is sent to the page's own address. */
  readonly asksItself: boolean
  /** The names of files that are chosen to be sent. */
  readonly files: readonly string[]
  /** The databases and files that the site has in the browser. */
  readonly databases: readonly string[]
  /**
   * Who has worked with them since the page came: itself, only its workers, which have to wait for what they are told as the site
   * does, or nobody, so that the page shows nothing of them.
   */
  readonly keeper: Keeper
  /** The addresses that the page's code asked for by itself, before anybody pressed anything there. */
  readonly asked: readonly string[]
  /** By how outlines run them together, texts that stand apart: "Bathroom" and "enum.rooms.bath". */
  readonly joined: ReadonlyMap<string, readonly string[]>
  /** Of lists that draw only the rows in sight. */
  readonly drawnRows: readonly DrawnRows[]
  /** Those of its texts that the site told it, and those that the site's pages keep in the browser, as `piecesOf` gives them. */
  readonly told: ReadonlySet<string>
  /** The words among them that stand in ids which the site told: "car" in "alias.0.car.limit". */
  readonly named: ReadonlySet<string>
  readonly kept: ReadonlySet<string>
}

export const NO_FACTS: PageFacts = {
  document: '',
  isAnswer: false,
  address: '',
  title: '',
  elements: new Map(),
  acting: [],
  posting: [],
  jumping: [],
  cells: [],
  isChanging: false,
  firstTexts: new Map(),
  hints: new Map(),
  icons: new Map(),
  selected: [],
  addressed: new Map(),
  tabs: [],
  dialogs: [],
  preset: [],
  boxes: [],
  shown: new Map(),
  hidden: [],
  chosen: [],
  asksItself: false,
  files: [],
  databases: [],
  keeper: 'page',
  asked: [],
  joined: new Map(),
  drawnRows: [],
  told: new Set(),
  named: new Set(),
  kept: new Set(),
}

export function factsIn({ content }: McpToolResult): PageFacts {
  const said = parseJson(/\{.*\}/.exec(answerText(content))?.[0] ?? '')
  const facts = isRecord(said) ? said : {}
  const elements = pairsIn(facts, 'elements')
  const firstTexts = elements.map(
    ([ref, fact]) => [ref, isRecord(fact) ? textIn(fact, 'first') : ''] as const,
  )
  return {
    document: textIn(facts, 'document'),
    isAnswer: facts.isAnswer === true,
    address: textIn(facts, 'address'),
    title: textIn(facts, 'title').replace(/^\(\d+\+?\)\s*/, ''),
    elements: new Map(elements.map(([ref, fact]) => [ref, elementFacts(fact)])),
    acting: textsIn(facts, 'acting'),
    posting: textsIn(facts, 'posting'),
    jumping: textsIn(facts, 'jumping'),
    cells: textsIn(facts, 'cells'),
    isChanging: facts.isChanging === true,
    firstTexts: new Map(firstTexts.filter(([, text]) => text)),
    hints: textsBy(facts, 'hints'),
    icons: textsBy(facts, 'icons'),
    selected: textsIn(facts, 'selected'),
    addressed: textsBy(facts, 'addressed'),
    tabs: textsIn(facts, 'tabs'),
    dialogs: textsIn(facts, 'dialogs'),
    preset: textsIn(facts, 'preset'),
    boxes: textsIn(facts, 'boxes'),
    shown: textsBy(facts, 'shown'),
    hidden: textsIn(facts, 'hidden'),
    chosen: textsIn(facts, 'chosen'),
    asksItself: facts.asksItself === true,
    files: textsIn(facts, 'files'),
    databases: textsIn(facts, 'databases'),
    keeper: KEEPERS.find(keeper => keeper === facts.keeper) ?? 'page',
    asked: textsIn(facts, 'asked'),
    joined: new Map(runsIn(facts).map(run => [run.join(''), run.map(text => text.trim())])),
    drawnRows: recordsIn(facts, 'drawnRows').map(rows => ({
      first: textsIn(rows, 'first'),
      last: textsIn(rows, 'last'),
    })),
    told: new Set(textsIn(facts, 'told')),
    named: new Set(textsIn(facts, 'named')),
    kept: new Set(textsIn(facts, 'kept')),
  }
}

function runsIn({ joined }: JsonRecord): readonly (readonly string[])[] {
  return Array.isArray(joined) ? joined.map(run => (Array.isArray(run) ? run.map(String) : [])) : []
}

function elementFacts(said: Json): ElementFacts {
  const facts = isRecord(said) ? said : {}
  const { value } = facts
  return { marks: textsIn(facts, 'marks'), value: typeof value === 'string' ? value : null }
}

function textsBy(facts: JsonRecord, name: string): ReadonlyMap<string, string> {
  return new Map(pairsIn(facts, name).map(([key, text]) => [key, String(text)]))
}

function pairsIn(facts: JsonRecord, name: string): readonly (readonly [string, Json])[] {
  const pairs = facts[name]
  if (!Array.isArray(pairs)) return []
  return pairs.flatMap(pair => (Array.isArray(pair) ? [[String(pair[0]), pair[1] ?? null] as const] : []))
}

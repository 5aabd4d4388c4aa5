import { isButton } from './isButton.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import type { SnapshotElement } from './SnapshotElement.ts'

/** The texts that a document brought along, as "Preview" and "Recover draft" do. */
export class BroughtTexts {
  #document: string | undefined
  /** By field, what stood there before somebody wrote what its page has sent away and shows again. */
  #first: ReadonlyMap<string, string> = new Map()
  #bringer: SnapshotElement | undefined

  see({ now, before, last, isOther }: PageTurn): void {
    if (!isOther) return
    this.#document = now.document
    this.#first = broughtBack(now, new Map([...before.firstTexts, ...this.#first]), before)
    const isBringer = last?.isConsequential && last.element && isButton(last.element)
    if (this.#first.size === 0) this.#bringer = isBringer ? last.element : undefined
  }

  /** What stood in the texts of a page before anybody changed them. */
  firstIn({ document, firstTexts }: PageReading): PageReading['firstTexts'] {
    return document === this.#document ? new Map([...firstTexts, ...this.#first]) : firstTexts
  }

  /** The button that the user was asked about, and that brought texts which no field held before. */
  bringerOf({ document }: PageReading): SnapshotElement | undefined {
    return document === this.#document ? this.#bringer : undefined
  }
}

function broughtBack(
  now: PageReading,
  first: ReadonlyMap<string, string>,
  before: PageReading,
): ReadonlyMap<string, string> {
  const written = new Map(
    [...first].map(([ref, text]) => [before.elements.get(ref)?.text.trim() ?? '', text] as const),
  )
  return new Map(
    [...now.elements.values()].flatMap(({ ref, role, text }) => {
      const stood = role === 'textbox' && text ? written.get(text.trim()) : undefined
      return stood === undefined ? [] : [[ref, stood] as const]
    }),
  )
}

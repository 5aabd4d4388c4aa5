import { type JsonRecord, textIn } from '@velmora/ground'

interface OpenTab {
  readonly id: string
  /** The task's page that it belongs to; empty for a tab of nobody's, as a new browser shows one. */
  readonly owner: string
}

/** The browser's tabs, in the automation server's order. */
export class BrowserTabs {
  #open: readonly OpenTab[] = []
  /** The one that the server acts on. */
  #front = ''
  /** The one that each task's page was on last. */
  readonly #chosen = new Map<string, string>()

  /** As the gate tells them. */
  note(told: readonly JsonRecord[]): void {
    this.#open = told.map(tab => ({ id: textIn(tab, 'id'), owner: textIn(tab, 'owner') }))
  }

  /** The browser has ended. */
  forget(): void {
    this.#open = []
    this.#front = ''
  }

  /** The gate tells it, too, a moment earlier or later. */
  noteClosed(id: string): void {
    this.#open = this.#open.filter(tab => tab.id !== id)
  }

  get count(): number {
    return this.#open.length
  }

  /** No browser is open, as far as is known. */
  get isEmpty(): boolean {
    return this.count === 0
  }

  /** A task's page goes on in this tab, which is in front now. */
  choose(owner: string, id: string): void {
    this.#front = id
    this.#chosen.set(owner, id)
  }

  /** The tab that a page was on last has closed, and others are still there. */
  hasLost(owner: string): boolean {
    const chosen = this.#chosen.get(owner)
    return chosen !== undefined && !this.isEmpty && !this.#open.some(({ id }) => id === chosen)
  }

  isInFront(owner: string): boolean {
    return this.#open.some(tab => tab.id === this.#front && tab.owner === owner)
  }

  /** The places of a page's own tabs. */
  placesOf(owner: string): readonly number[] {
    return this.#open.flatMap((tab, place) => (tab.owner === owner ? place : []))
  }

  /** The place of the tab that a page goes on in, if it has one. */
  placeFor(owner: string): number | undefined {
    const places = this.placesOf(owner)
    return places.find(place => this.idAt(place) === this.#chosen.get(owner)) ?? places.at(-1)
  }

  idAt(place: number): string {
    return this.#open[place]?.id ?? ''
  }
}

import type { KnownEntry } from './Entries.ts'
import type { PageTurn } from './PageTurn.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { type TakenRow, takenAnew, takenBy } from './TakenRow.ts'

/** The rows that presses took out of a form which hasn't gone out yet. */
export class TakenRows {
  #all: readonly TakenRow[] = []

  get all(): readonly TakenRow[] {
    return this.#all
  }

  see({ now, last, isLeftBehind, isSameForm, isGivenBack, opened }: PageTurn): void {
    if (isLeftBehind) {
      const taken = isGivenBack ? (last?.taken ?? []) : isSameForm ? this.#all : []
      this.#all = taken.flatMap(row => takenAnew(row, now) ?? [])
    }
    const row = last?.element && !last.isConsequential && takenBy(last.element, now)
    if (row) this.#all = [...this.#all.filter(({ by }) => by !== row.by), row]
    // A dialog that opens again shows by itself what is left of them.
    this.#all = this.#all.filter(({ list }) => !opened.some(({ ref }) => ref === list))
  }

  /** The user was asked about a press itself. */
  asksAbout(pressed: SnapshotElement | undefined): void {
    this.#all = this.#all.filter(({ by }) => by !== pressed?.ref)
  }

  sent(isMeant: (entry: KnownEntry) => boolean): void {
    this.#all = this.#all.filter(({ told, by }) => !isMeant({ label: '', value: told, ref: by }))
  }

  /** What they were taken out of was called off. */
  leave(isLeft: (pressed: Pick<KnownEntry, 'ref'>) => boolean): void {
    this.#all = this.#all.filter(({ by }) => !isLeft({ ref: by }))
  }
}

import { join } from 'node:path'
import { JsonFile } from '@velmora/ground'
import { addsToList, saysItWrites } from '../consequence/saysItWrites.ts'
import { exactOutlineOf, outlineOf } from './isSameRequest.ts'
import type { SentRequest } from './SentRequest.ts'

const MAX_REMEMBERED = 200

/**
 * What the user refused before Velmora last began: many a page keeps what it couldn't send, and tries it again weeks later. Of what
 * it said, only a digest is kept. What says nothing of a change may be all that another page is made of, and is forgotten. Where
 * pages save the like by themselves, another number means another thing.
 */
export class RefusedBefore {
  readonly #file: JsonFile<readonly string[]> | undefined
  #known: readonly string[] = []
  /** Done once it is safely on the disk. On a full one, it lasts until Velmora ends. */
  saved: Promise<void> = Promise.resolve()

  constructor(profileDir?: string) {
    this.#file =
      profileDir === undefined ? undefined : new JsonFile(join(profileDir, 'refused.json'), textsIn)
  }

  async read(): Promise<void> {
    this.#known = (await this.#file?.read().catch(() => undefined)) ?? []
  }

  has(request: SentRequest): boolean {
    return this.#known.length > 0 && outlinesOf(request).some(outline => this.#known.includes(outline))
  }

  add(requests: readonly SentRequest[], isUsual: (request: SentRequest) => boolean = () => false): void {
    const changing = requests.filter(each => !each.isWork && (saysItWrites(each) || addsToList(each)))
    const outlines = changing.map(each => (isUsual(each) ? exactOutlineOf(each) : outlineOf(each)))
    if (changing.length > 0) this.#keep([...outlines, ...this.#known])
  }

  /** The user has agreed to it since. */
  forget(request: SentRequest): void {
    const outlines = outlinesOf(request)
    if (this.has(request)) this.#keep(this.#known.filter(each => !outlines.includes(each)))
  }

  #keep(known: readonly string[]): void {
    this.#known = [...new Set(known)].slice(0, MAX_REMEMBERED)
    this.saved = this.#file?.write(this.#known).catch(() => {}) ?? this.saved
  }
}

function outlinesOf(request: SentRequest): readonly string[] {
  return [outlineOf(request), exactOutlineOf(request)]
}

function textsIn(content: unknown): readonly string[] | undefined {
  return Array.isArray(content) ? content.filter(each => typeof each === 'string') : undefined
}

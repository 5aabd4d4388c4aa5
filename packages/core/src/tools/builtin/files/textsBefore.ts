import type { ForeseeContext } from '../../contract.ts'
import type { EarlierFiles } from './EarlierFiles.ts'
import { guardPath, type PathRules } from './guardPath.ts'
import { holdPlace } from './heldPath.ts'
import { type Before, presentFile } from './rewrite.ts'
import type { ReadText } from './secretLines.ts'
import { asSeen, type SeenText } from './seenText.ts'

type Call = Pick<ForeseeContext, 'grants' | 'hiddenBefore'>

/** Longer files would take too long. */
const MAX_BYTES = 8 * 1_048_576

/** Finds the files in which something was hidden from a conversation's agents, as far as the task may still use them. */
export class TextsBefore {
  readonly #rules: PathRules | undefined
  readonly #earlier: Pick<EarlierFiles, 'textsOf'> | undefined

  /** A call looks several times, and does what it has told. */
  readonly #found = new WeakMap<Call, Promise<Before>>()

  constructor(rules?: PathRules, earlier?: Pick<EarlierFiles, 'textsOf'>) {
    this.#rules = rules
    this.#earlier = earlier
  }

  find(call: Call): Promise<Before> {
    const found = this.#found.get(call) ?? this.#read(call)
    this.#found.set(call, found)
    return found
  }

  async #read({ grants, hiddenBefore }: Call): Promise<Before> {
    const others: ReadText[] = []
    const hidden = hiddenBefore?.()
    for (const [path, versions] of hidden?.files ?? []) {
      const place = await guardPath(path, grants, this.#rules)
      if (!place.ok) continue
      const earlier: SeenText[] = []
      for (const text of (await this.#earlier?.textsOf(path, versions)) ?? [])
        earlier.push(await asSeen(text))
      others.push({ path, ...(await asSeen(await presentText(place.real))), earlier })
    }
    return { others, isHiddenIn: line => hidden?.hasLine(line) ?? false }
  }
}

/** A file that is gone or can't be read has no lines to give. */
async function presentText(place: string): Promise<string> {
  const held = await holdPlace(place)
  if (typeof held === 'string') return ''
  try {
    return (await presentFile(held.at, MAX_BYTES)).text
  } catch {
    return ''
  } finally {
    await held.release()
  }
}

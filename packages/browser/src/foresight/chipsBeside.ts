import { labelOf } from '../consequence/fields.ts'
import { GRAVE } from '../consequence/words/index.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, partsIn } from '../session/surroundings.ts'

/** What can be taken away beside a button, such as the conditions of the filter that its menu saves: "payee is Toy Barn". */
export function chipsBeside({ parent }: SnapshotElement): readonly string[] {
  return (parent ? elementsIn(parent) : []).flatMap(each => {
    const [chip, remover, ...more] = partsIn(each)
    const isChip = chip && remover && more.length === 0 && [chip, remover].every(isAction)
    return isChip && GRAVE(labelOf(remover)) && !GRAVE(labelOf(chip)) ? labelOf(chip) : []
  })
}

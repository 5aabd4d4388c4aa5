import { isAction, type SnapshotElement } from './SnapshotElement.ts'

/** Links that lead nowhere are buttons, too. */
export function isButton(element: SnapshotElement): boolean {
  const { role, url } = element
  return isAction(element) && !(role === 'link' && url !== null && !/^(?:#$|javascript:)/i.test(url))
}

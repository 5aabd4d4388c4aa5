import type { ApprovalDetail } from '@velmora/core/types'
import type { Details } from './detail.ts'
import { ALSO_SELECTED, isSeen, SAYS } from './openedFrom.ts'

/**
 * What a card says that a step works on, each thing for itself: "Garden party" and "120 €" in "Garden party · Fee: 120 €". Who
 * agrees to delete one of its pictures doesn't mean the album. What folds may not be read.
 */
export function thingsIn(details: Details): readonly string[] {
  const isThing = ({ label }: ApprovalDetail) => label !== SAYS && isSeen(`${label}: `)
  const isPart = details.some(isThing)
  const isMeant = ({ label, folds }: ApprovalDetail) =>
    !folds && label !== ALSO_SELECTED && !(isPart && label === 'Page')
  const lines = details.filter(isMeant).flatMap(({ value }) => value.split(/\n| · /))
  const opened = details.find(({ label }) => label === 'Which one')?.value.split(' · ') ?? []
  const title = details.find(({ label }) => label === 'Page')?.value ?? ''
  return [...lines.flatMap(line => [line, line.replace(/^[^:]*: /, '')]), ...calledIn(title, opened[0] ?? '')]
}

/** What the title of a thing's own dialog calls it: "Device (Tom's tablet)" in "Edit Device (Tom's tablet)". */
function calledIn(title: string, thing: string): readonly string[] {
  const [before = '', after, ...more] = thing ? title.split(thing) : []
  const [, kind] = /(\p{L}+)[^\p{L}\p{N}]+$/u.exec(before) ?? []
  const isWhole = after !== undefined && more.length === 0 && !/[\p{L}\p{N}]/u.test(after)
  return kind && isWhole ? [`${kind} ${thing}`] : []
}

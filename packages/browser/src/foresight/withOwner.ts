import type { ApprovalDetail } from '@velmora/core/types'
import { BETWEEN, isSaidBy } from '../session/rowText.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { isThing } from './thingOf.ts'

/**
 * Names also what a thing belongs to, where its row shows only the end of what is sent for it: "Heater · on" for
 * "home.Heater.on". Where the page doesn't show that, it may be a kind of things, or a folder that nobody knows.
 */
export function withOwner(
  detail: ApprovalDetail,
  requests: readonly SentRequest[],
  isShown: (text: string) => boolean,
): ApprovalDetail {
  const [name = ''] = isThing(detail) ? detail.value.split(BETWEEN) : []
  const owners = new Set(requests.flatMap(({ body }) => ownersIn(body, name)))
  const [owner = '', ...more] = owners
  const isTold = isSaidBy(detail.value.toLowerCase(), owner.toLowerCase())
  if (!/\p{L}/u.test(owner) || more.length > 0 || isTold || !isShown(owner)) return detail
  return { ...detail, value: [owner, detail.value].join(BETWEEN) }
}

const PART = /[./:\\]/

/** What stands right before a name in the paths and ids of a message that end with it. */
function ownersIn(body: string, name: string): readonly string[] {
  if (!name || !body.includes(name)) return []
  const paths = body.split(/["'&=\s]/).filter(text => text.endsWith(name))
  return paths.flatMap(path => {
    const before = path.slice(0, -name.length)
    return PART.test(before.slice(-1)) ? (before.slice(0, -1).split(PART).at(-1) ?? []) : []
  })
}

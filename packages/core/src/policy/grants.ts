import type { Target } from '../types/action.ts'
import type { Grants } from './rules.ts'
import { globCovers, hostOf, isPathWithin, matchAnyGlob, matchDomain } from './targets.ts'

/** The targets that the grants don't cover. Commands and texts are never outside. */
export function targetsOutsideGrants(targets: readonly Target[], grants: Grants): Target[] {
  return targets.filter(target => !isCovered(target, grants))
}

/** A delegated task's grants, narrowed by those of the task that it works for. */
export function intersectGrants(parent: Grants, child: Grants): Grants {
  const tools = commonPart(parent.tools, child.tools, globCovers)
  // An open parent's targets outside its lists are asked about anyway, so only a strict one narrows them.
  if (parent.scope === 'open') return { ...child, tools }
  return {
    tools,
    apps: commonPart(parent.apps, child.apps, globCovers),
    directories: commonPart(parent.directories, child.directories, (outer, inner) =>
      isPathWithin(inner, outer),
    ),
    domains: commonPart(parent.domains, child.domains, domainCovers),
    scope: 'strict',
  }
}

function isCovered({ kind, value }: Target, grants: Grants): boolean {
  switch (kind) {
    case 'app':
      return matchAnyGlob(value, grants.apps)
    case 'path':
      // A Mac writes accents as characters of their own, and a model doesn't.
      return grants.directories.some(folder => isPathWithin(value.normalize(), folder.normalize()))
    case 'url':
    case 'domain': {
      const host = hostOf(value)
      return host !== undefined && grants.domains.some(pattern => matchDomain(host, pattern))
    }
    case 'command':
    case 'text':
      return true
  }
}

/** Of each pair in which one side covers the other, the narrower side; the child's entries come first. */
function commonPart(
  parent: readonly string[],
  child: readonly string[],
  covers: (outer: string, inner: string) => boolean,
): string[] {
  const narrower = [
    ...child.filter(inner => parent.some(outer => covers(outer, inner))),
    ...parent.filter(inner => child.some(outer => covers(outer, inner))),
  ]
  return [...new Set(narrower)]
}

function domainCovers(outer: string, inner: string): boolean {
  if (outer === '*' || outer === inner) return true
  if (inner.startsWith('*.'))
    return outer.startsWith('*.') && inner.toLowerCase().endsWith(outer.slice(1).toLowerCase())
  return matchDomain(inner, outer)
}

import type { AskedDoor, Origin } from './askDoor.ts'
import type { Rest } from './awaitRest.ts'
import type { PageSaid } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface PageEars {
  /** Answers what `watchPage` says in a frame or a worker. */
  hear(place: object, origin: Promise<Origin>, said: PageSaid): Promise<unknown>
  /** Somebody is about to act on a task's page: from now on, it asks about each message. */
  notePress(owner: string): Promise<void>
}

export function hearPages(door: AskedDoor, rest: Rest): PageEars {
  const untilPressed = new Map<() => void, Promise<Origin>>()
  return {
    notePress: async owner => {
      for (const [tell, origin] of untilPressed) {
        const from = await origin.catch(() => undefined)
        // Nobody knows yet whose a new page is.
        if (from?.owner !== undefined && from.owner !== owner) continue
        untilPressed.delete(tell)
        tell()
      }
    },
    hear: async (place, origin, said) => {
      switch (said.kind) {
        case 'isFree':
          // A new part of a page has yet to begin.
          door.countsOf((await origin).owner).changedAt = Date.now()
          return await door.tell({ ...said, ...(await origin) })
        case 'untilPressed':
          return await new Promise<void>(resolve => untilPressed.set(resolve, origin))
        case 'message': {
          const request = { method: '', url: '', kind: 'message', body: said.text, to: said.to }
          const wish = { ...(await origin), request }
          return said.isSent ? await door.tell({ kind: 'sent', ...wish }) : await door.ask(wish)
        }
        case 'decision': {
          // Where the same went out already, nothing more is said.
          const { decision, sharedBy } = await door.decisionOn(said.id)
          return { id: said.id, decision: sharedBy === undefined ? decision : 'refuse' }
        }
        case 'outcome':
          return await door.tell(said)
        case 'rests':
          return rest.notePutOff(place, (await origin).owner, said.inMs)
        case 'ticks':
          return rest.noteClock((await origin).owner)
      }
    },
  }
}

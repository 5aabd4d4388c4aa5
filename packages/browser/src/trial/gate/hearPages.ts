import type { AskedDoor, Origin } from './askDoor.ts'
import type { Rest } from './awaitRest.ts'
import type { GatedBrowser, GatedPage } from './serverBrowser.ts'
import type { PageSaid } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface PageEars {
  /** Answers what `watchPage` says in a frame or a worker of a page. */
  hear(page: GatedPage, place: Place, origin: Promise<Origin>, said: PageSaid): Promise<unknown>
  /** Somebody is about to act on a task's page: from now on, it asks about each message. */
  notePress(owner: string): Promise<void>
}

/** A frame, or what stands for a worker. */
interface Place {
  readonly isDetached?: () => boolean
}

interface Unpressed {
  readonly origin: Promise<Origin>
  readonly tell: () => void
}

export function hearPages(browser: GatedBrowser, door: AskedDoor, rest: Rest): PageEars {
  /** By the page and the place in it, where the next document follows. Nothing is left of a page that has closed. */
  const untilPressed = new WeakMap<GatedPage, Map<Place, Unpressed>>()
  return {
    notePress: async owner => {
      for (const page of browser.pages()) {
        const places = untilPressed.get(page)
        for (const [place, { origin, tell }] of places ?? []) {
          const from = await origin.catch(() => undefined)
          // Nobody knows yet whose a new page is.
          if (from?.owner !== undefined && from.owner !== owner) continue
          places?.delete(place)
          tell()
        }
      }
    },
    hear: async (page, place, origin, said) => {
      switch (said.kind) {
        case 'isFree':
          // A new part of a page has yet to begin.
          door.countsOf((await origin).owner).changedAt = Date.now()
          return await door.tell({ ...said, ...(await origin) })
        case 'untilPressed':
          return await new Promise<void>(tell => {
            const places = untilPressed.get(page) ?? new Map<Place, Unpressed>()
            for (const other of places.keys()) if (other.isDetached?.()) places.delete(other)
            untilPressed.set(page, places.set(place, { origin, tell }))
          })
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
          rest.notePutOff(page, place, (await origin).owner, said.inMs)
          return await door.tell({ ...said, ...(await origin) })
        case 'ticks':
          return rest.noteClock((await origin).owner)
      }
    },
  }
}

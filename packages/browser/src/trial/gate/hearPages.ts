import type { AskedDoor, Origin } from './askDoor.ts'
import type { Rest } from './awaitRest.ts'
import type { GatedBrowser, GatedPage } from './serverBrowser.ts'
import type { PageSaid } from './watchPage.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface PageEars {
  /** Answers what `watchPage` says in a frame or a worker of a page. */
  hear(page: GatedPage, place: Place, origin: Promise<Origin>, said: PageSaid): Promise<unknown>
  /** Somebody is about to act on a task's page: from now on, it asks about each message, and so do all on its site. */
  notePress(owner: string, url: string): Promise<void>
  /** Whether a timer that was running before the last press sends the next thing that comes from a task's page. */
  takeClock(owner: string | undefined): boolean
  /** Whether a page has just asked for an address without waiting for the answer. */
  isUnheeded(url: string): boolean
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
  /** The messages that wait for the user. They go with the document that wanted to send them. */
  const waiting = new Map<number, { readonly page: GatedPage; readonly place: Place }>()
  const giveUp = (isMeant: (from: { readonly page: GatedPage; readonly place: Place }) => boolean) => {
    for (const [id, from] of waiting) if (isMeant(from)) door.giveUp(id)
  }
  const clocks = new Map<string | undefined, readonly number[]>()
  const unheeded = new Set<string>()
  const hostOf = (url = '') => (URL.canParse(url) ? new URL(url).host : '')
  const watch = (page: GatedPage) => page.on('close', () => giveUp(from => from.page === page))
  browser.on('page', watch)
  for (const page of browser.pages()) watch(page)
  return {
    notePress: async (owner, url) => {
      for (const page of browser.pages()) {
        const places = untilPressed.get(page)
        for (const [place, { origin, tell }] of places ?? []) {
          const from = await origin.catch(() => undefined)
          // Nobody knows yet whose a new page is.
          const isOther = from?.owner !== undefined && from.owner !== owner
          if (isOther && hostOf(from?.pages[0]) !== hostOf(url)) continue
          places?.delete(place)
          tell()
        }
      }
    },
    takeClock: owner => {
      const [first, ...rest] = (clocks.get(owner) ?? []).filter(at => Date.now() - at < 500)
      clocks.set(owner, rest)
      return first !== undefined
    },
    isUnheeded: url => unheeded.has(url),
    hear: async (page, place, origin, said) => {
      switch (said.kind) {
        case 'isFree':
          giveUp(from => from.place === place)
          page.keepers ??= new Map()
          page.keepers.delete(place)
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
          const { text: body, to, isWork } = said
          if (isWork && page.keepers?.get(place) !== 'page') page.keepers?.set(place, 'worker')
          const request = { method: '', url: '', kind: 'message', body, to, ...(isWork && { isWork }) }
          const wish = { ...(await origin), request }
          return said.isSent ? await door.tell({ kind: 'sent', ...wish }) : await door.ask(wish)
        }
        case 'keeps':
          return void page.keepers?.set(place, 'page')
        case 'opensStore':
          return void (page.keepers?.has(place) || page.keepers?.set(place, 'opener'))
        case 'connection': {
          const url = said.to.replace(/^ws/, 'http')
          return await door.ask({
            ...(await origin),
            request: { method: 'GET', url, kind: 'websocket', body: '' },
          })
        }
        case 'decision': {
          // Where the same went out already, nothing more is said.
          waiting.set(said.id, { page, place })
          const { decision, sharedBy } = await door.decisionOn(said.id).finally(() => waiting.delete(said.id))
          return { id: said.id, decision: sharedBy === undefined ? decision : 'refuse' }
        }
        case 'gaveUp':
          return door.giveUp(said.id)
        case 'outcome':
          return await door.tell(said)
        case 'rests':
          rest.notePutOff(page, place, (await origin).owner, said.inMs)
          return await door.tell({ ...said, ...(await origin) })
        case 'sendsByClock': {
          const { owner } = await origin
          return void clocks.set(owner, [...(clocks.get(owner) ?? []), Date.now()])
        }
        case 'unheeded': {
          unheeded.add(said.url)
          // It goes out only now, perhaps with others that tell more, and a question is to be about all of them.
          const counts = door.countsOf((await origin).owner)
          counts.unjudged++
          return void setTimeout(() => {
            unheeded.delete(said.url)
            counts.unjudged--
            counts.changedAt = Date.now()
          }, 500)
        }
        case 'ticks':
          return rest.noteClock((await origin).owner)
      }
    },
  }
}

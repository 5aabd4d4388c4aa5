import type { askDoor, GateLine } from './askDoor.ts'
import type { awaitRest } from './awaitRest.ts'
import type { findStuck } from './findStuck.ts'
import type { followTabs } from './followTabs.ts'
import type { hearPages } from './hearPages.ts'
import type { holdRequests } from './holdRequests.ts'
import type { keepStorage } from './keepStorage.ts'
import type { sendAnew } from './sendAnew.ts'
import type { Gate, GatedPage, SeenRequest } from './serverBrowser.ts'
import type { watchSignIns } from './watchSignIns.ts'
import type { watchWorkers } from './watchWorkers.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface GateParts {
  readonly line: GateLine
  readonly askDoor: typeof askDoor
  readonly followTabs: typeof followTabs
  readonly holdRequests: typeof holdRequests
  readonly sendAnew: typeof sendAnew
  readonly awaitRest: typeof awaitRest
  readonly findStuck: typeof findStuck
  readonly hearPages: typeof hearPages
  readonly watchSignIns: typeof watchSignIns
  readonly watchWorkers: typeof watchWorkers
  readonly keepStorage: typeof keepStorage
  readonly mayAct: (url: string, isPart: boolean) => boolean
  /** The source text of `watchPage`. */
  readonly watch: string
  /** Those of what it is given. */
  readonly keepPatience: string
  readonly holdWork: string
}

export async function openGate(page: GatedPage, parts: GateParts): Promise<Gate> {
  const browser = page.context()
  const session = await browser.browser().newBrowserCDPSession()
  const door = parts.askDoor(parts.line)
  const tabs = await parts.followTabs(browser, session, said => door.tell(said))
  const stuck = parts.findStuck(browser)
  const rest = parts.awaitRest(browser, door, tabs)
  const tellAnswer = async (request: SeenRequest) => {
    const [method, url] = [request.method(), request.url()]
    if (method === 'GET' && !parts.mayAct(url, false)) return
    const status = (await request.response())?.status()
    const body = request.postData()?.slice(0, 50_000)
    // Where requests wait, the browser calls both so.
    const kind = request.resourceType().replace('fetch', 'xhr')
    await door.tell({ kind: 'answered', status, request: { method, url, kind, body } })
  }
  browser.on('requestfinished', request => void tellAnswer(request).catch(() => {}))
  const pages = parts.hearPages(browser, door, rest)
  const storage = parts.keepStorage()
  // Pages never get to see it.
  const say = `__say${Math.random().toString(36).slice(2)}`
  await browser.exposeBinding(say, ({ frame, page }, said) =>
    pages.hear(page, frame, tabs.originOfPage(page), said),
  )
  const content = `(() => {
    const say = self.${say}
    delete self.${say}
    if (say) (${parts.watch})(say, ${parts.keepPatience}, ${parts.holdWork})
  })()`
  await browser.addInitScript({ content })
  /** The latest of them, since a page may live for months without anybody looking. */
  const hearConnections = (each: GatedPage) =>
    each.on('websocket', connection =>
      connection.on('framereceived', ({ payload }) => {
        if (typeof payload !== 'string' || payload.length > 500_000) return
        each.received = [...(each.received ?? []).slice(-50), payload]
      }),
    )
  const watchWorker = `say => (${parts.watch})(say, ${parts.keepPatience})`
  const watch = (each: GatedPage) => {
    hearConnections(each)
    return parts
      .watchWorkers(browser, each, watchWorker, (worker, said) =>
        pages.hear(each, worker, tabs.originOfPage(each), said),
      )
      .catch(() => {})
  }
  browser.on('page', watch)
  await Promise.all(browser.pages().map(watch))
  let isTold = false
  // Sizes, versions and times tell nothing; a text has words, or is a long code.
  const mayTell = (url: string) =>
    isTold && (url.length > 150 || /\?.*(?:[a-z%+]{8}|\d{14}|[\w%+/-]{40})/is.test(url))
  await parts.holdRequests(session, door, tabs, parts.sendAnew(browser, tabs), parts.watchSignIns(browser), {
    mayAct: parts.mayAct,
    mayTell,
    takeClock: pages.takeClock,
    isUnheeded: pages.isUnheeded,
  })
  return {
    closeStuck: async own => {
      const found = await stuck()
      const closing = found.includes(own) ? [own] : found
      const late = new Promise(resolve => setTimeout(resolve, 2_000))
      await Promise.race([Promise.allSettled(closing.map(each => each.close())), late])
      await tabs.told()
    },
    tellTabs: tabs.tell,
    claim: tabs.claim,
    press: async (pressed, script, { step, owner, patienceMs, isTelling, isTyping }) => {
      isTold ||= isTelling
      // Its own may have closed by itself.
      if (tabs.ownerOf(pressed) !== owner) throw new Error('Another tab is in front.')
      const isWaiting = () => door.countsOf(owner).waiting > 0
      const endPress = await tabs.notePress(pressed)
      await pages.notePress(owner, pressed.url())
      // A busy page hears of it once it can do something again.
      await Promise.race([pressed.evaluate(() => 0), new Promise(resolve => setTimeout(resolve, 300))])
      rest.begin(pressed)
      const failure = await storage.watch(pressed, step, async () => {
        const failed = await script(pressed, async () => isWaiting()).then(
          () => undefined,
          error => error,
        )
        await rest.until(pressed, patienceMs, isTyping)
        return failed
      })
      // It may have opened others.
      await tabs.told()
      endPress()
      if (failure && !isWaiting()) throw failure
    },
    rest: rest.until,
    storage,
  }
}

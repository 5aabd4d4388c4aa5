import type { Origin } from './askDoor.ts'
import type { DevSession, FrameTree, GatedBrowser, GatedPage } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

export interface Tabs {
  claim(page: GatedPage, owner: string): Promise<string>
  /** Nothing for one that has only just opened. */
  ownerOf(page: GatedPage): string | undefined
  /** Tells the door anew which tabs are open. */
  tell(): Promise<unknown>
  /** Once the door knows all tabs that are open. */
  told(): Promise<unknown>
  /** Somebody acts on the page. Gives what is to be called once that is over. */
  notePress(page: GatedPage): Promise<() => void>
  /** By the frame that something comes from, and what its headers say of the page. */
  originOf(frameId: string, headers: Readonly<Record<string, string>>): Promise<Origin>
  originOfPage(page: GatedPage): Promise<Origin>
  /** Whether a frame is only a part of its page. */
  isPart(frameId: string): boolean
}

interface Tab {
  readonly id: string
  owner?: string
  url: string
  /** The page before. */
  left: string
  isPressed: boolean
  readonly opener: Tab | undefined
}

/**
 * Knows which page every frame belongs to, and tells which tabs are open, and when a page that was pressed has given way to
 * another.
 */
export async function followTabs(
  browser: GatedBrowser,
  session: DevSession,
  tell: (said: object) => Promise<unknown>,
): Promise<Tabs> {
  const tabs = new Map<string, Tab>()
  const tabsOfPages = new Map<GatedPage, Promise<Tab>>()
  const known = new Map<GatedPage, Tab>()
  const ownerOf = (tab: Tab | undefined): string | undefined => tab && (tab.owner ?? ownerOf(tab.opener))
  /** Somebody acts on it right now. */
  let pressed: Tab | undefined
  /** What the next page sends, nobody has pressed for. */
  let ended: Promise<unknown> = Promise.resolve()
  const hostOf = (url = '') => (URL.canParse(url) ? new URL(url).host : '')

  /** What a frame sends as it goes is still to be known for its page's. */
  const forgetSoon = (frameId: string) => setTimeout(() => tabs.delete(frameId), 60_000)

  const placeOf = (url: string) => (URL.canParse(url) ? new URL(url).pathname : '')

  /** That of a new window is known before the server has told of it. */
  const tabOf = async (frameId: string): Promise<Tab | undefined> => {
    const known = tabs.get(frameId)
    if (known) return known
    const found = await session.send('Target.getTargetInfo', { targetId: frameId }).catch(() => undefined)
    if (!found) return undefined
    const { openerId } = found.targetInfo
    // A worker may be made of what a page wrote.
    const url = found.targetInfo.url.replace(/^blob:/, '')
    // The browser names none for a link that is pressed with Control or the middle button. The user opens empty tabs.
    const unnamed = hostOf(url) === 'newtab' ? undefined : pressed
    const opener = openerId === undefined ? unnamed : await tabOf(openerId)
    const tab = tabs.get(frameId) ?? { id: frameId, url, left: '', isPressed: false, opener }
    tabs.set(frameId, tab)
    return tab
  }
  const follow = async (page: GatedPage): Promise<Tab> => {
    const own = await browser.newCDPSession(page)
    const { frameTree } = await own.send('Page.getFrameTree', {})
    const { id, url } = frameTree.frame
    const tab = (await tabOf(id)) ?? { id, url, left: '', isPressed: false, opener: undefined }
    const note = ({ frame, childFrames = [] }: FrameTree) => {
      tabs.set(frame.id, tab)
      for (const each of childFrames) note(each)
    }
    note(frameTree)
    own.on('Page.frameAttached', ({ frameId }) => void tabs.set(frameId, tab))
    own.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && forgetSoon(frameId))
    own.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined) return
      tab.left = tab.url
      tab.url = frame.url
      if (tab.isPressed)
        ended = tell({ kind: 'end', url: tab.left, next: tab.url, owner: ownerOf(tab) }).catch(() => {})
      tab.isPressed = false
    })
    await own.send('Page.enable', {})
    return tab
  }
  /** In the server's order. */
  const tellTabs = async () => {
    const open = await Promise.all(browser.pages().map(page => tabsOfPages.get(page)?.catch(() => undefined)))
    await tell({ kind: 'tabs', tabs: open.map(tab => ({ id: tab?.id, owner: ownerOf(tab) })) })
  }
  let told: Promise<unknown> = Promise.resolve()
  const tellAgain = () => {
    told = told.then(tellTabs).catch(() => {})
    return told
  }
  const add = (page: GatedPage) => {
    const following = async () => {
      const tab = await follow(page)
      known.set(page, tab)
      return tab
    }
    const tab = following()
    tab.catch(() => {})
    tabsOfPages.set(page, tab)
    tellAgain()
    page.on('close', () => {
      for (const [frameId, tab] of tabs) if (tab === known.get(page)) forgetSoon(frameId)
      tabsOfPages.delete(page)
      known.delete(page)
      tellAgain()
    })
  }
  browser.on('page', add)
  for (const page of browser.pages()) add(page)
  await Promise.allSettled(tabsOfPages.values())
  await told

  const pagesFrom = (tab: Tab | undefined): readonly string[] =>
    tab ? [tab.url, ...pagesFrom(tab.opener)] : []
  return {
    claim: async (page, owner) => {
      const tab = await tabsOfPages.get(page)
      if (!tab) throw new Error('The tab has closed.')
      tab.owner = owner
      await tellAgain()
      return tab.id
    },
    ownerOf: page => ownerOf(known.get(page)),
    tell: tellAgain,
    told: () => told,
    notePress: async page => {
      const tab = await tabsOfPages.get(page)?.catch(() => undefined)
      if (tab) tab.isPressed = true
      pressed = tab
      return () => {
        pressed = undefined
      }
    },
    originOf: async (frameId, { Origin, Referer }) => {
      const tab = await tabOf(frameId)
      await ended
      const host = hostOf(Origin ?? Referer)
      // To its own site, a page also tells its path.
      const isOf = (url = '') => host === hostOf(url) && (!Referer || placeOf(Referer) === placeOf(url))
      // Many a site has its pages not tell where they are. Nothing comes from an empty tab.
      const hadPage = tab !== undefined && !['', 'about:blank'].includes(tab.left)
      const isLeaving = hadPage && isOf(tab.left) && !isOf(tab.url)
      const owner = ownerOf(tab)
      return isLeaving ? { pages: [tab.left], owner, isLeaving } : { pages: pagesFrom(tab), owner }
    },
    isPart: frameId => (tabs.get(frameId)?.id ?? frameId) !== frameId,
    originOfPage: async page => {
      const tab = await tabsOfPages.get(page)?.catch(() => undefined)
      await ended
      return { pages: pagesFrom(tab), owner: ownerOf(tab) }
    },
  }
}

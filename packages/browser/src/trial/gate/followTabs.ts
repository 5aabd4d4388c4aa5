import type { DevSession, FrameTree, GatedBrowser, GatedPage } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

/** Where something comes from that is sent. */
export interface Origin {
  /** The page, and those that opened it as a window. */
  readonly pages: readonly string[]
  /** It is sent by a page that has given way to another. */
  readonly isLeaving?: boolean
}

export interface Tabs {
  /** Somebody acts on the page. */
  notePress(page: GatedPage): Promise<void>
  originOf(frameId: string, sender?: string): Promise<Origin>
  originOfPage(page: GatedPage): Promise<Origin>
}

interface Tab {
  url: string
  /** The page before. */
  left: string
  isPressed: boolean
  readonly opener: Tab | undefined
}

/** Knows which page every frame belongs to, and tells when one that was pressed has given way to another. */
export async function followTabs(
  browser: GatedBrowser,
  session: DevSession,
  noteEnd: (url: string) => Promise<unknown>,
): Promise<Tabs> {
  const tabs = new Map<string, Tab>()
  const tabsOfPages = new Map<GatedPage, Promise<Tab>>()
  /** What the next page sends, nobody has pressed for. */
  let ended: Promise<unknown> = Promise.resolve()
  const hostOf = (url = '') => (URL.canParse(url) ? new URL(url).host : '')

  /** That of a new window is known before the server has told of it. */
  const tabOf = async (frameId: string): Promise<Tab | undefined> => {
    const known = tabs.get(frameId)
    if (known) return known
    const found = await session.send('Target.getTargetInfo', { targetId: frameId }).catch(() => undefined)
    if (!found) return undefined
    const { openerId } = found.targetInfo
    // A worker may be made of what a page wrote.
    const url = found.targetInfo.url.replace(/^blob:/, '')
    const opener = openerId === undefined ? undefined : await tabOf(openerId)
    const tab = tabs.get(frameId) ?? { url, left: '', isPressed: false, opener }
    tabs.set(frameId, tab)
    return tab
  }
  const follow = async (page: GatedPage): Promise<Tab> => {
    const own = await browser.newCDPSession(page)
    const { frameTree } = await own.send('Page.getFrameTree', {})
    const { id, url } = frameTree.frame
    const tab = (await tabOf(id)) ?? { url, left: '', isPressed: false, opener: undefined }
    const note = ({ frame, childFrames = [] }: FrameTree) => {
      tabs.set(frame.id, tab)
      for (const each of childFrames) note(each)
    }
    note(frameTree)
    own.on('Page.frameAttached', ({ frameId }) => void tabs.set(frameId, tab))
    own.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined) return
      tab.left = tab.url
      tab.url = frame.url
      if (tab.isPressed) ended = noteEnd(tab.left).catch(() => {})
      tab.isPressed = false
    })
    await own.send('Page.enable', {})
    return tab
  }
  const add = (page: GatedPage) => {
    const tab = follow(page)
    tab.catch(() => {})
    tabsOfPages.set(page, tab)
  }
  browser.on('page', add)
  for (const page of browser.pages()) add(page)
  await Promise.allSettled(tabsOfPages.values())

  const pagesFrom = (tab: Tab | undefined): readonly string[] =>
    tab ? [tab.url, ...pagesFrom(tab.opener)] : []
  return {
    notePress: async page => {
      const tab = await tabsOfPages.get(page)?.catch(() => undefined)
      if (tab) tab.isPressed = true
    },
    originOf: async (frameId, sender) => {
      const tab = await tabOf(frameId)
      await ended
      const host = hostOf(sender)
      const isLeaving = tab !== undefined && host === hostOf(tab.left) && host !== hostOf(tab.url)
      return isLeaving ? { pages: [tab.left], isLeaving } : { pages: pagesFrom(tab) }
    },
    originOfPage: async page => {
      const tab = await tabsOfPages.get(page)?.catch(() => undefined)
      await ended
      return { pages: pagesFrom(tab) }
    },
  }
}

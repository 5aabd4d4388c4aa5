// What our scripts find where they run. They get there as their own source text, so that none can use anything from outside
// itself but what it is given, and these types.

/** As much of the automation server's page as our scripts use. */
export interface ServerPage {
  readonly keyboard: { insertText(text: string): Promise<void>; press(key: string): Promise<void> }
  frames(): readonly ServerFrame[]
  locator(selector: string): ServerLocator
  /** Finds an element by its reference in the latest outline. */
  getByRef(ref: string): ServerLocator
  screenshot(wish: object): Promise<{ toString(encoding: 'base64'): string }>
  waitForTimeout(ms: number): Promise<void>
  context(): { newCDPSession(page: ServerPage): Promise<PictureSession> }
  /** The latest hundred. */
  requests(): Promise<readonly ServerRequest[]>
  /** What came over open connections since `findSources` last looked. */
  received?: string[]
  /** By frame who works there with what its site has in the browser, as the gate has seen it. */
  readonly keepers?: ReadonlyMap<object, 'page' | 'worker' | 'opener'>
  /** What the site has told it so far, by `findSources`. */
  heard?: {
    readonly requests: WeakSet<ServerRequest>
    readonly texts: Set<string>
    readonly words: Set<string>
  }
}

/** The browser's own way to take a picture. */
interface PictureSession {
  send(command: 'Page.captureScreenshot', wish: object): Promise<{ readonly data: string }>
  detach(): Promise<void>
}

export interface ServerRequest {
  resourceType(): string
  /** Below 0 until all of the answer has come. */
  timing(): { readonly responseEnd: number }
  existingResponse(): {
    headers(): Readonly<Record<string, string>>
    text(): Promise<string>
  } | null
}

export interface ServerFrame {
  locator(selector: string): ServerLocator
  evaluate<Given, Result>(run: (given: Given) => Result, given?: Given): Promise<Awaited<Result>>
}

export interface Limit {
  readonly timeout: number
}

export interface ServerLocator {
  evaluate<Given, Result>(
    run: InPage<PageElement, Given, Result>,
    given: Given,
    limit?: Limit,
  ): Promise<Result>
  evaluateAll<Given, Result>(
    run: InPage<readonly PageElement[], Given, Result>,
    given: Given,
  ): Promise<Result>
  evaluateHandle<Result>(
    run: InPage<PageElement, undefined, Result>,
    given: undefined,
    limit?: Limit,
  ): Promise<ServerHandle>
  elementHandle(limit?: Limit): Promise<ServerHandle>
  getAttribute(name: string, limit?: Limit): Promise<string | null>
  isChecked(limit?: Limit): Promise<boolean>
  scrollIntoViewIfNeeded(limit?: Limit): Promise<void>
  click(wish?: Partial<Limit> & { readonly force?: boolean; readonly noWaitAfter?: boolean }): Promise<void>
  dblclick(wish: { readonly noWaitAfter: boolean }): Promise<void>
  fill(text: string, limit: Limit): Promise<void>
  focus(limit: Limit): Promise<void>
  hover(wish: Limit & { readonly force?: boolean; readonly position?: object }): Promise<void>
  press(key: string, wish: Limit & { readonly noWaitAfter: boolean }): Promise<void>
  pressSequentially(text: string, limit: Limit): Promise<void>
  selectOption(values: readonly string[], limit: Limit): Promise<void>
  dragTo(target: ServerLocator, wish: { readonly steps: number }): Promise<void>
}

export interface ServerHandle {
  /** Nothing when it holds no element. */
  asElement(): ServerHandle | null
  ownerFrame(): Promise<ServerFrame>
  evaluate<Result>(run: (element: PageElement) => Result): Promise<Result>
  click(wish?: Limit): Promise<void>
}

/** Runs in the page itself, where it can use nothing of the function around it either. */
export type InPage<Found, Given, Result> = (found: Found, given: Given) => Result

/** As much of an element as our scripts use. Many members belong to some kinds of elements only. */
export interface PageElement {
  readonly id: string
  readonly className: string
  readonly childElementCount: number
  readonly children: Iterable<PageElement>
  readonly parentElement: PageElement | null
  readonly previousElementSibling: PageElement | null
  readonly nextElementSibling: PageElement | null
  readonly scrollTop: number
  scrollLeft: number
  readonly innerText: string
  readonly textContent: string
  readonly isContentEditable: boolean
  readonly style: { cssText: string; readonly backgroundColor: string }
  readonly type?: string
  readonly value?: string
  readonly defaultValue?: string
  checked?: boolean
  readonly selectedOptions?: Iterable<PageElement>
  readonly options?: Iterable<PageElement>
  readonly label?: string
  readonly hash?: string
  readonly files?: Iterable<{ readonly name: string }>
  readonly form?: PageElement | null
  /** Of a label what it names, and of what is named its labels. */
  readonly control?: PageElement | null
  readonly labels?: ArrayLike<PageElement> | null
  readonly contentDocument?: PageDocument | null
  contains(element: PageElement): boolean
  matches(selector: string): boolean
  closest(selector: string): PageElement | null
  querySelector(selector: string): PageElement | null
  querySelectorAll(selector: string): Iterable<PageElement>
  getAttribute(name: string): string | null
  getAttributeNames(): readonly string[]
  setAttribute(name: string, value: string): void
  removeAttribute(name: string): void
  getBoundingClientRect(): Readonly<Record<'x' | 'y' | 'width' | 'height' | 'left' | 'top', number>>
  getClientRects(): ArrayLike<unknown>
  checkVisibility(wish: object): boolean
  scrollIntoView(how: { readonly block: 'start' | 'end'; readonly behavior: 'instant' }): void
  append(element: PageElement): void
  remove(): void
  focus(how?: { readonly preventScroll: boolean }): void
  blur(): void
  click(): void
  select(): void
  addEventListener(event: string, hear: () => void, how?: { readonly once: boolean }): void
  dispatchEvent(event: unknown): boolean
}

export interface PageDocument {
  readonly URL: string
  readonly title: string
  readonly body: PageElement
  readonly designMode: string
  readonly documentElement: PageElement
  readonly activeElement: PageElement
  readonly defaultView: {
    readonly performance: {
      readonly timeOrigin: number
      getEntriesByType(kind: 'navigation'): readonly { readonly redirectCount: number }[]
    }
  }
  readonly forms: Iterable<PageElement>
  getElementById(id: string): PageElement | null
  getAnimations(): Iterable<PageAnimation>
  elementFromPoint(x: number, y: number): PageElement | null
  querySelector(selector: string): PageElement | null
  querySelectorAll(selector: string): Iterable<PageElement>
  createElement(name: string): PageElement
  createTreeWalker(root: PageElement, kinds: number): { nextNode(): PageText | null }
  createRange(): PageRange
}

export interface PageAnimation {
  readonly effect: {
    readonly target: PageElement | null
    getComputedTiming(): { readonly endTime: number }
  } | null
  pause(): void
}

export interface PageText {
  readonly data: string
  readonly previousSibling: { readonly nodeName: string } | null
  readonly parentElement: PageElement
}

export interface PageRange {
  selectNodeContents(element: PageElement): void
  setStart(text: PageText, at: number): void
  setEnd(text: PageText, at: number): void
  getBoundingClientRect(): ReturnType<PageElement['getBoundingClientRect']>
}

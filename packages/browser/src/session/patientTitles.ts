/** As much of the automation server's pages as is used here. */
interface TitledPage {
  title: () => Promise<string>
  url(): string
  /** What this made of `title`. */
  readonly known?: { readonly url: string; readonly title: string }
}

/**
 * The server tells with every answer what all windows are called. One that a page's script opened can't say it while that
 * page waits for the answer to a question, and the server would wait for ever. Runs in the server, and has such a window
 * called what it was called last.
 */
export function givePatientTitles(page: TitledPage): void {
  const kind = Object.getPrototypeOf(page)
  if ('known' in kind) return
  // The server lets each script see a page by this name, and what stays of this one would hold it for ever.
  Reflect.deleteProperty(globalThis, 'page')
  const ask: TitledPage['title'] = kind.title
  kind.known = undefined
  kind.title = async function (this: TitledPage & { known: TitledPage['known'] }) {
    const url = this.url()
    const answer = ask.call(this).then(title => {
      this.known = { url, title }
      return title
    })
    const { known } = this
    if (known?.url !== url) return await answer
    const last = new Promise<string>(resolve => setTimeout(resolve, 300, known.title))
    return await Promise.race([answer, last])
  }
}

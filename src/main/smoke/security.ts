/** What a page can reach that it must not. */
export interface SecurityRecord {
  readonly runtimeInPage: boolean
  readonly bridgeMethods: number
  readonly inlineScriptBlocked: boolean
  readonly evalBlocked: boolean
  readonly fetchBlocked: boolean
  readonly fileLoadBlocked: boolean
  readonly windowOpenBlocked: boolean
}

/**
 * A page script that tries what the page's rules forbid. The image must exist: only then does a failed load show
 * that it was refused.
 */
export function securityProbe(imageFileUrl: string): string {
  return `(async () => {
  const blocked = attempt => attempt().then(() => false, () => true)

  const script = document.createElement('script')
  script.textContent = 'globalThis.__inlineScriptRan = true'
  document.head.append(script)

  const evalBlocked = await blocked(async () => new Function('return 1')())
  // The page's own address certainly has an answer, so nothing but the rules can stop this.
  const fetchBlocked = await blocked(() => fetch(location.href))
  const image = await new Promise(resolve => {
    const probe = new Image()
    probe.onload = () => resolve('loaded')
    probe.onerror = () => resolve('refused')
    setTimeout(() => resolve('no answer'), 30_000)
    probe.src = ${JSON.stringify(imageFileUrl)}
  })
  const opened = window.open('https://example.com/')

  script.remove()
  return {
    runtimeInPage: ['require', 'process', 'module'].some(name => name in globalThis),
    bridgeMethods: Object.keys(velmora).length,
    inlineScriptBlocked: globalThis.__inlineScriptRan !== true,
    evalBlocked,
    fetchBlocked,
    fileLoadBlocked: image === 'refused',
    windowOpenBlocked: !opened,
  }
})()`
}

/** A sentence that names everything the page could do against the rules, or null. */
export function securityProblem(record: SecurityRecord): string | null {
  const failures = [
    record.runtimeInPage && "the main process's script runtime is reachable from the page",
    !record.inlineScriptBlocked && 'inline script ran',
    !record.evalBlocked && 'eval ran',
    !record.fetchBlocked && 'fetch was allowed',
    !record.fileLoadBlocked && 'a file:// load was not refused',
    !record.windowOpenBlocked && 'a new window opened',
  ].filter(Boolean)
  return failures.length > 0 ? `Renderer security check failed: ${failures.join(', ')}.` : null
}

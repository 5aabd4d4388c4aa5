import { type FunctionComponent, use, useState } from 'react'

type Fetch = () => Promise<unknown>

/** The screens that haven't been fetched yet. */
const missing = new Set<Fetch>()

/**
 * A screen whose code and styles are fetched when it is first shown, or sooner by `fetchScreens` unless `ahead` is
 * false. Once they are there, it shows at once like any other component.
 */
export function lazyScreen<P extends object>(
  load: () => Promise<FunctionComponent<P>>,
  { ahead = true } = {},
): FunctionComponent<P> {
  let loaded: FunctionComponent<P> | undefined
  let loading: Promise<FunctionComponent<P>> | undefined
  const forget = () => {
    loading = undefined
  }
  const fetch = () => {
    loading ??= load().then(
      screen => {
        loaded = screen
        missing.delete(fetch)
        return screen
      },
      cause => {
        throw new FetchError(cause, forget)
      },
    )
    return loading
  }
  if (ahead) missing.add(fetch)
  function FetchedScreen(props: P) {
    const Loaded = use(fetch())
    return <Loaded {...props} />
  }
  return function LazyScreen(props: P) {
    // Chosen once, since another component in its place would lose what the user has typed.
    const [Shown] = useState(() => loaded ?? FetchedScreen)
    return <Shown {...props} />
  }
}

/** A screen that could not be fetched. It fails in the same way until `forget` lets it try again. */
export class FetchError extends Error {
  readonly forget: () => void

  constructor(cause: unknown, forget: () => void) {
    super('A part of the interface could not be loaded.', { cause })
    this.forget = forget
  }
}

/** While this is false, what shows now should stay until the next screen has been fetched. */
export function allScreensFetched(): boolean {
  return missing.size === 0
}

/** Fetches the screens one by one whenever the page has nothing else to do, so that opening one takes no time. */
export async function fetchScreens(): Promise<void> {
  // A screen may bring further ones, which the loop comes to as well.
  for (const fetch of missing) {
    await new Promise(resolve => requestIdleCallback(resolve))
    await fetch().catch(error => error.forget())
  }
  // Tests wait for this mark, since from here on the page moves at once.
  document.documentElement.dataset.screensFetched = '1'
}

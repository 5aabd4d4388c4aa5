import { useEffect } from 'react'

/** What the page holds that loading it again would lose: all that isn't kept as a draft. */
const checks = new Set<() => boolean>()
const typedInto = new Set<HTMLInputElement | HTMLTextAreaElement>()

/** For what is kept outside of fields: says so while `check` does. Gives the function that ends it. */
export function holdUnsaved(check: () => boolean): () => void {
  checks.add(check)
  return () => checks.delete(check)
}

/** The same for a component, as long as `held` is true and it shows. */
export function useUnsaved(held: boolean): void {
  useEffect(() => (held ? holdUnsaved(() => true) : undefined), [held])
}

export function hasUnsaved(): boolean {
  for (const field of typedInto) if (!field.isConnected || field.value === '') typedInto.delete(field)
  return typedInto.size > 0 || [...checks].some(check => check())
}

/** Follows what is typed. The main process asks by an event, which is cancelled when something would be lost. */
export function watchUnsaved(page: Document): void {
  page.addEventListener('input', ({ target }) => {
    if (target instanceof Element && target.closest('[data-kept]')) return
    if (target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && isText(target)))
      typedInto.add(target)
  })
  page.addEventListener('velmora-reload', event => {
    if (hasUnsaved()) event.preventDefault()
  })
}

function isText({ type }: HTMLInputElement): boolean {
  return !['checkbox', 'radio', 'range', 'button'].includes(type)
}

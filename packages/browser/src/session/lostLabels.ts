import type { PageDocument, PageElement } from './inPage.ts'

declare const document: PageDocument

/**
 * Many a page gives a label for a field by a name that the field doesn't have. Outlines then call the field by what it shows
 * while it is empty: "nothing". Runs in the page, calls such fields there what the label says, and tells whether there were any.
 */
export function nameByLostLabels(): boolean {
  const fields = 'input:not([type=hidden]), textarea, select'
  const isNamed = (field: PageElement) =>
    (field.labels?.length ?? 0) > 0 ||
    ['aria-label', 'aria-labelledby', 'title'].some(name => field.getAttribute(name))
  const isLost = (label: PageElement) => !label.control && /\p{L}/u.test(label.textContent)
  const lost = [...document.querySelectorAll('label')].filter(isLost)
  const named = lost.filter(label => {
    let part = label.parentElement
    while (part && !part.querySelector(fields)) part = part.parentElement
    // Among several, nobody can tell which it is for.
    const [field, ...more] = part?.querySelectorAll(fields) ?? []
    const labels = [...(part?.querySelectorAll('label') ?? [])]
    const isMeant = field && more.length === 0 && labels.length === 1 && !isNamed(field)
    if (!isMeant || field.matches('[type=checkbox], [type=radio], [type=submit], [type=button]')) return false
    field.setAttribute('aria-label', label.textContent.replace(/\s+/g, ' ').trim())
    return true
  })
  return named.length > 0
}

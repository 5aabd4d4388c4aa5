/** Tells whoever points at a text that is cut for want of room all of it, where no title does so already. */
export function watchCutText(document: Document): void {
  let told: HTMLElement | undefined
  document.addEventListener('pointerover', ({ target }) => {
    told?.removeAttribute('title')
    told = undefined
    if (!(target instanceof HTMLElement) || target.closest('[title]')) return
    told = [target, target.parentElement].find(element => element !== null && isCut(element)) ?? undefined
    if (told) told.title = told.innerText
  })
}

function isCut(element: HTMLElement): boolean {
  const { textOverflow, webkitLineClamp } = getComputedStyle(element)
  if (textOverflow === 'ellipsis') return element.scrollWidth > element.clientWidth
  return webkitLineClamp !== 'none' && element.scrollHeight > element.clientHeight
}

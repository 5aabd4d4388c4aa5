import type { PageDocument, PageElement } from './inPage.ts'

declare const document: PageDocument
declare const innerWidth: number
declare const innerHeight: number
declare const getComputedStyle: (element: PageElement) => { readonly position: string }

/**
 * Many a dialog is a mere box that stands in or beside one that covers the rest of the page. Runs in the page, and gives the
 * places of such dialogs, as an outline tells them.
 */
export function findDrawnDialogs(): readonly string[] {
  const isAbove = (element: PageElement) => /^(?:fixed|absolute)$/.test(getComputedStyle(element).position)
  const cover = document.elementFromPoint(1, 1)
  const { width = 0, height = 0 } = cover?.getBoundingClientRect() ?? {}
  const isCovered = width >= innerWidth * 0.9 && height >= innerHeight * 0.9
  // Maps and drawings show something.
  const isEmpty =
    cover?.matches('div') && !cover.textContent.trim() && !cover.querySelector('canvas, img, svg, video')
  if (!cover || !isCovered || !isAbove(cover)) return []
  // Around what it holds, nothing else shows, and there is more of the page below it.
  const isAround = () =>
    document.elementFromPoint(1, innerHeight - 2) === cover &&
    // A long one may be scrolled up to there.
    (document.elementFromPoint(innerWidth / 2, 1) === cover || cover.scrollTop > 0) &&
    document.body.innerText.trim().length > cover.innerText.trim().length
  if (!isEmpty && !isAround()) return []
  const beside = isEmpty ? [...(cover.parentElement?.children ?? [])] : [...cover.children]
  const isCoveredToo = (box: PageElement) => {
    const { left, top, width, height } = box.getBoundingClientRect()
    const seen = document.elementFromPoint(left + width / 2, top + height / 2)
    return seen !== null && !box.contains(seen)
  }
  const dialogs = beside.filter(
    each => each !== cover && each.innerText.trim() && (!isEmpty || isAbove(each)) && !isCoveredToo(each),
  )
  // An outline leaves out a box that holds nothing but another.
  const chainFrom = (box: PageElement): readonly PageElement[] => {
    const [only, ...more] = [...box.children].filter(child => child.getBoundingClientRect().height > 0)
    return [box, ...(only && more.length === 0 ? chainFrom(only) : [])]
  }
  return dialogs.flatMap(chainFrom).map(box => {
    const { x, y, width, height } = box.getBoundingClientRect()
    return [x, y, width, height].map(Math.round).join()
  })
}

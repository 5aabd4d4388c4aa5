import type { ClipboardEvent } from 'react'

/**
 * Makes real links of those in a copied text. Where only plain text is taken, each is followed by its address, unless
 * it says that already.
 */
export function copyWithAddresses(event: ClipboardEvent): void {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed) return
  const copy = document.createElement('div')
  copy.append(selection.getRangeAt(0).cloneContents())
  const links = [...copy.querySelectorAll<HTMLElement>('.markdown-link')].map(realLink)
  if (links.length === 0) return
  event.preventDefault()
  event.clipboardData.setData('text/html', copy.innerHTML)
  for (const link of links) if (!link.title.startsWith(link.textContent)) link.append(` (${link.title})`)
  // It is gone before anything is painted.
  document.body.append(copy)
  // Only text that is laid out breaks into lines.
  event.clipboardData.setData('text/plain', copy.innerText)
  copy.remove()
}

function realLink(shown: HTMLElement): HTMLAnchorElement {
  const link = document.createElement('a')
  link.title = shown.title
  // A press elsewhere asks nobody: only what could be opened here leads on from there.
  if (shown.role === 'link') link.href = shown.title
  link.append(...shown.childNodes)
  shown.replaceWith(link)
  return link
}

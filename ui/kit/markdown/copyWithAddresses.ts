import type { ClipboardEvent } from 'react'

/**
 * Keeps the addresses of copied links where only plain text is taken: there, each stands behind its link. What holds
 * no such link is copied by the browser alone.
 */
export function copyWithAddresses(event: ClipboardEvent): void {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed) return
  const copy = document.createElement('div')
  copy.append(selection.getRangeAt(0).cloneContents())
  const links = [...copy.querySelectorAll<HTMLElement>('.markdown-link')]
  const silent = links.filter(link => link.textContent !== link.title)
  if (silent.length === 0) return
  event.preventDefault()
  event.clipboardData.setData('text/html', copy.innerHTML)
  for (const link of silent) link.append(` (${link.title})`)
  // It is gone before anything is painted.
  document.body.append(copy)
  // biome-ignore lint/performance/useDomNodeTextContent: only text that is laid out breaks into lines
  event.clipboardData.setData('text/plain', copy.innerText)
  copy.remove()
}

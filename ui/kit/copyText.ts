/**
 * Puts a text on the clipboard and tells whether that worked. Works only while a press is being handled: the page
 * has no right to the clipboard, so it answers the browser's own copying.
 */
export function copyText(text: string): boolean {
  let copied = false
  const answer = (event: ClipboardEvent) => {
    event.stopImmediatePropagation()
    event.preventDefault()
    event.clipboardData?.setData('text/plain', text)
    copied = event.clipboardData !== null
  }
  window.addEventListener('copy', answer, true)
  const done = document.execCommand('copy')
  window.removeEventListener('copy', answer, true)
  return done && copied
}

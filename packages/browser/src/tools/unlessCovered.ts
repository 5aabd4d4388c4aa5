import type { PageDocument, PageElement, ServerPage } from '../session/inPage.ts'
import { isButton } from '../session/isButton.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'

export const COVERED = 'A dialog covers it'

/**
 * The same script, but it fails when a dialog stays over the element: the browser itself would wait for many seconds. One
 * that just closes does no harm, and neither does a message that goes by itself.
 */
export function unlessCovered(element: SnapshotElement | undefined, target: string, script: string): string {
  const dialogs = element ? dialogsBeside(element) : []
  if (dialogs.length === 0) return script
  const failure = `${COVERED}: ${dialogs.filter(Boolean).join('" or "')}`
  const given = JSON.stringify([target, failure])
  return `async (page, ...more) => {
    await (${failIfCovered})(page, ...${given}, ${isCovered})
    return (${script})(page, ...more)
  }`
}

const MAX_NAME = 60

/** Whether it asks for something, and so stays until somebody answers: "Welcome! Take the tour". Other news goes by itself. */
function isLasting(element: SnapshotElement): boolean {
  return isDialog(element) || (element.role === 'alert' && elementsIn(element).some(isButton))
}

/** What the dialogs are called that an element isn't in. */
function dialogsBeside(element: SnapshotElement): readonly string[] {
  const around = elementsAround(element)
  const all = elementsIn(around.at(-1) ?? element).filter(isLasting)
  return all
    .filter(dialog => !around.includes(dialog))
    .map(dialog => {
      const heading = elementsIn(dialog).find(({ role }) => role === 'heading')
      const name = dialog.name || heading?.name || heading?.text || shownText(dialog, MAX_NAME)
      return name
        .replace(/["\s]+/g, ' ')
        .trim()
        .slice(0, MAX_NAME)
    })
}

declare const document: PageDocument
declare const innerWidth: number
declare const innerHeight: number

/** Whether a dialog, or the sheet beside one, lies over the element. */
export function isCovered(element: PageElement): boolean {
  // The page takes no press there while its dialog is open, and the pointer finds what lies behind.
  if (element.closest('[inert]')) return true
  const { x, y, width, height } = element.getBoundingClientRect()
  const hit = document.elementFromPoint(x + width / 2, y + height / 2)
  if (!hit || hit.contains(element) || element.contains(hit)) return false
  // Many a dialog stands in a sheet, or beside one, that covers the whole page.
  const sheet = hit.getBoundingClientRect()
  const isSheet = sheet.width >= innerWidth * 0.9 && sheet.height >= innerHeight * 0.9
  return (
    isSheet ||
    hit.closest('dialog, [role=dialog], [role=alertdialog], [role=alert], [aria-modal=true]') !== null
  )
}

async function failIfCovered(
  page: ServerPage,
  target: string,
  failure: string,
  isCovered: (element: PageElement) => boolean,
): Promise<void> {
  const limit = { timeout: 1000 }
  const element = page.locator(target)
  await element.scrollIntoViewIfNeeded(limit).catch(() => {})
  for (let look = 0; look < 4; look++) {
    if (look > 0) await page.waitForTimeout(200)
    if (!(await element.evaluate(isCovered, undefined, limit).catch(() => false))) return
  }
  throw new Error(failure)
}

import { DRAWN_BOX, TICKED_DRAWN_BOX } from '../session/drawnBoxes.ts'
import type { PageElement, ServerPage } from '../session/inPage.ts'
import { isCovered } from './unlessCovered.ts'

/**
 * Ticks a box, or takes the tick away. Many pages draw their boxes themselves and keep the real one where it can't be
 * clicked; what they show is its label. Some ask their site before they show a choice as made,
 * or the user, in a dialog.
 */
export function tickScript(ref: string, isTicked: boolean): string {
  const boxes = { drawn: DRAWN_BOX, ticked: TICKED_DRAWN_BOX }
  const given = JSON.stringify([ref, isTicked, boxes])
  return `(page, isSending) => (${tick})(page, isSending, ...${given}, ${isCovered})`
}

/** Has a box stand as it did before a step that the user refused, without its page hearing of that. */
export function putBackScript(ref: string, wasTicked: boolean): string {
  return `page => (${putBack})(page, ${JSON.stringify(ref)}, ${wasTicked})`
}

async function putBack(page: ServerPage, ref: string, wasTicked: boolean): Promise<void> {
  const setTo = (box: PageElement, isTicked: boolean) => {
    box.checked = isTicked
  }
  await page.getByRef(ref).evaluate(setTo, wasTicked, { timeout: 1000 })
}

async function tick(
  page: ServerPage,
  // Until that has an answer, the page may not show the choice.
  isSending: (() => Promise<boolean>) | undefined,
  ref: string,
  isTicked: boolean,
  boxes: Readonly<Record<'drawn' | 'ticked', string>>,
  isCovered: (element: PageElement) => boolean,
): Promise<void> {
  const box = page.getByRef(ref)
  const is = (kind: string) =>
    box.evaluate((element, selector) => element.matches(selector), kind, { timeout: 1000 })
  const isDrawn = await is(boxes.drawn)
  const isDone = async () =>
    (await (isDrawn ? is(boxes.ticked) : box.isChecked({ timeout: 1000 }))) === isTicked
  const isBelowDialog = () => box.evaluate(isCovered, undefined, { timeout: 1000 }).catch(() => false)
  const shows = async () => {
    for (let look = 0; look < 20; look++) {
      if ((await isSending?.()) || (await isDone()) || (!wasBelow && (await isBelowDialog()))) return true
      await page.waitForTimeout(look === 0 ? 50 : 250)
    }
    return false
  }
  const limit = { timeout: 1500 }
  // A name there may lead to the person's page.
  const labelOf = (element: PageElement) => {
    const label = element.labels?.[0] ?? element.closest('label')
    return label?.querySelector('a, button') ? null : label
  }
  const ways = [
    () => box.click(limit),
    async () =>
      (await box.evaluateHandle(labelOf, undefined, limit)).asElement()?.click(limit) ?? Promise.reject(),
    // What the page draws over the box.
    () => box.click({ ...limit, force: true }),
    () => box.evaluate(element => element.click(), undefined, limit),
  ]
  if (await isDone()) return
  const wasBelow = await isBelowDialog()
  for (const press of ways) {
    const isPressed = await press().then(
      () => true,
      () => false,
    )
    if (isPressed && (await shows())) return
    // It may not tell, and another press would take back the first.
    if (isPressed && isDrawn) break
  }
  throw new Error('The click did not change its state')
}

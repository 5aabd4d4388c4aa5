import type { ServerPage } from '../session/inPage.ts'

/** Many pages take a press for a drag only once the pointer has moved a few times. */
const STEPS = 20

interface Ends {
  readonly startTarget: string
  readonly endTarget: string
}

/** Drags one element onto another as a hand does. */
export function dragScript(ends: Ends): string {
  return `page => (${drag})(page, ...${JSON.stringify([ends, STEPS])})`
}

function drag(page: ServerPage, { startTarget, endTarget }: Ends, steps: number): Promise<void> {
  return page.locator(startTarget).dragTo(page.locator(endTarget), { steps })
}

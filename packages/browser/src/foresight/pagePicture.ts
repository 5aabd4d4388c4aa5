import type { ImagePart } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import { isCredentialField } from '../consequence/fields.ts'
import type { PageDocument, PageElement, ServerPage } from '../session/inPage.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isField, type SnapshotElement } from '../session/SnapshotElement.ts'
import { scriptResult } from '../session/script.ts'

/** Shows the page with a mark around what a step would press, and passwords and the like covered. Nothing is saved. */
export function pictureScript(pressed: SnapshotElement | undefined, { elements }: PageReading): string {
  const secrets = [...elements.values()].filter(isSecretField).map(({ ref }) => ref)
  return `page => (${takePicture})(page, ...${JSON.stringify([pressed?.ref ?? '', secrets])}, ${mark})`
}

async function takePicture(
  page: ServerPage,
  pressed: string,
  secrets: readonly string[],
  markIn: typeof mark,
): Promise<string> {
  const limit = { timeout: 1000 }
  const element = pressed ? page.getByRef(pressed) : undefined
  await element?.scrollIntoViewIfNeeded(limit).catch(() => {})
  const shown = await element?.evaluateHandle(markIn, undefined, limit).catch(() => undefined)
  const mask = secrets.map(ref => page.getByRef(ref))
  try {
    if (secrets.length === 0) {
      // The server's own way waits for a page whose form is held back.
      const session = await page.context().newCDPSession(page)
      const { data } = await session.send('Page.captureScreenshot', { format: 'jpeg', quality: 75 })
      session.detach().catch(() => {})
      return data
    }
    const picture = await page.screenshot({
      type: 'jpeg',
      quality: 75,
      scale: 'css',
      mask,
      maskColor: '#8a8a85',
      timeout: 3000,
    })
    return picture.toString('base64')
  } finally {
    shown?.evaluate(each => each.remove()).catch(() => {})
  }
}

declare const document: PageDocument

/** Draws a frame around an element, which the picture shows and the page never had. */
function mark(element: PageElement): PageElement {
  const { left, top, width, height } = element.getBoundingClientRect()
  const frame = document.createElement('div')
  frame.style.cssText = `all: initial; position: fixed; z-index: 2147483647; pointer-events: none;
    box-sizing: border-box; border: 3px solid #d9480f; border-radius: 6px; box-shadow: 0 0 0 2px #fff;
    left: ${left - 7}px; top: ${top - 7}px; width: ${width + 14}px; height: ${height + 14}px`
  document.documentElement.append(frame)
  return frame
}

export function pictureIn(answer: McpToolResult): ImagePart | undefined {
  const dataBase64 = scriptResult(answer)
  return typeof dataBase64 === 'string' ? { type: 'image', mediaType: 'image/jpeg', dataBase64 } : undefined
}

function isSecretField(element: SnapshotElement): boolean {
  return isField(element) && isCredentialField(element)
}

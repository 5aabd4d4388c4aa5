import type { ImagePart } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import { isCredentialField } from '../consequence/fields.ts'
import { FIELD_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { scriptResult } from '../session/script.ts'

/** A frame around an element, which the picture shows and the page never had. */
const MARK = `element => {
  const { left, top, width, height } = element.getBoundingClientRect()
  const mark = document.createElement('div')
  mark.style.cssText = 'all: initial; position: fixed; z-index: 2147483647; pointer-events: none; box-sizing: border-box;' +
    'border: 3px solid #d9480f; border-radius: 6px; box-shadow: 0 0 0 2px #fff;' +
    'left:' + (left - 7) + 'px; top:' + (top - 7) + 'px; width:' + (width + 14) + 'px; height:' + (height + 14) + 'px'
  document.documentElement.append(mark)
  return mark
}`

/** Shows the page with a mark around what a step would press, and passwords and the like covered. Nothing is saved. */
export function pictureScript(pressed: SnapshotElement | undefined, { elements }: PageReading): string {
  const secrets = [...elements.values()].filter(isSecretField).map(({ ref }) => ref)
  return `async page => {
    const limit = { timeout: 1000 }
    const pressed = ${JSON.stringify(pressed?.ref ?? '')}
    const element = pressed && page.getByRef(pressed)
    if (element) await element.scrollIntoViewIfNeeded(limit).catch(() => {})
    const mark = element && await element.evaluateHandle(${MARK}, undefined, limit).catch(() => undefined)
    const mask = ${JSON.stringify(secrets)}.map(ref => page.getByRef(ref))
    try {
      const picture = await page.screenshot({ type: 'jpeg', quality: 75, scale: 'css', mask, maskColor: '#8a8a85' })
      return picture.toString('base64')
    } finally {
      if (mark) await mark.evaluate(shown => shown.remove()).catch(() => {})
    }
  }`
}

export function pictureIn(answer: McpToolResult): ImagePart | undefined {
  const dataBase64 = scriptResult(answer)
  return typeof dataBase64 === 'string' ? { type: 'image', mediaType: 'image/jpeg', dataBase64 } : undefined
}

function isSecretField(element: SnapshotElement): boolean {
  return FIELD_ROLES.has(element.role) && isCredentialField(element)
}

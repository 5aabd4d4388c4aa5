import type { ImagePart } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import { scriptResult } from '../session/script.ts'
import type { Outlook } from './outlook.ts'

/** Shows the page with what a step would press, and passwords and the like covered. Nothing is saved. */
export function pictureScript({ element, secrets }: Outlook): string {
  return `async page => {
    const field = ref => page.getByRef(ref)
    const pressed = ${JSON.stringify(element?.ref ?? '')}
    if (pressed) await field(pressed).scrollIntoViewIfNeeded({ timeout: 1000 }).catch(() => {})
    const mask = ${JSON.stringify(secrets)}.map(field)
    const picture = await page.screenshot({ type: 'jpeg', quality: 75, scale: 'css', mask, maskColor: '#8a8a85' })
    return picture.toString('base64')
  }`
}

export function pictureIn(answer: McpToolResult): ImagePart | undefined {
  const dataBase64 = scriptResult(answer)
  return typeof dataBase64 === 'string' ? { type: 'image', mediaType: 'image/jpeg', dataBase64 } : undefined
}

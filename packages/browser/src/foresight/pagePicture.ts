import type { ImagePart } from '@velmora/core/tools'
import { parseJson } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText, splitSections } from '../session/answerSections.ts'
import type { Outlook } from './outlook.ts'

/** Shows the page with what a step would press, and passwords and the like covered. Nothing is saved. */
export function pictureScript({ element, secrets }: Outlook): string {
  return `async page => {
    const field = ref => page.getByRef(ref)
    await field(${JSON.stringify(element?.ref ?? '')}).scrollIntoViewIfNeeded({ timeout: 1000 }).catch(() => {})
    const mask = ${JSON.stringify(secrets)}.map(field)
    const picture = await page.screenshot({ type: 'jpeg', quality: 75, scale: 'css', mask, maskColor: '#8a8a85' })
    return picture.toString('base64')
  }`
}

export function pictureIn({ content, isError }: McpToolResult): ImagePart | undefined {
  const result = splitSections(answerText(content)).find(({ title }) => title === 'Result')
  const dataBase64 = isError ? undefined : parseJson(result?.lines.join('\n') ?? '')
  return typeof dataBase64 === 'string' ? { type: 'image', mediaType: 'image/jpeg', dataBase64 } : undefined
}

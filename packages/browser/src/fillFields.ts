import type { ToolInput, ToolResult } from '@velmora/core/tools'
import { isRecord, recordsIn, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText } from './session/answerSections.ts'
import { RUN_SCRIPT } from './session/script.ts'
import type { BrowserMapping } from './tools/browserTool.ts'

type Call = (tool: string, args: ToolInput) => Promise<McpToolResult>

/** Each may take as long as the browser waits for a field. */
const MAX_FAILURES = 3

/** Fills a form field by field, so that one that can't be filled keeps no other from it. */
export async function fillFields(mapping: BrowserMapping, input: ToolInput, call: Call): Promise<ToolResult> {
  const fields = recordsIn(input, 'fields')
  const results: ToolResult[] = []
  const problems: string[] = []
  for (const field of fields) {
    const alone = { fields: [field] }
    const args = mapping.toServerArgs(alone)
    const answer = await call(mapping.name, args)
    const isLate = answer.isError && answerText(answer.content).includes('did not change its state')
    const result = mapping.fromServerResult(
      isLate ? await call(RUN_SCRIPT, { code: tickedScript(field) }) : answer,
      alone,
    )
    results.push(result)
    if (result.ok) continue
    const [named = {}] = recordsIn(args, 'fields')
    problems.push(`"${textIn(named, 'name')}": ${result.error}`)
    const isLost = isRecord(result.data) && result.data.pageState === 'unknown'
    if (isLost || problems.length === MAX_FAILURES) break
  }
  const filled = results.length - problems.length
  const isUnsure = results.some(({ sideEffect }) => sideEffect === 'unknown')
  return {
    ok: problems.length === 0,
    content: results.flatMap(({ content }) => content),
    data: results.at(-1)?.data ?? null,
    ...(problems.length > 0 && {
      error: `${filled} of ${fields.length} fields are filled. ${problems.join(' ')}`,
    }),
    sideEffect: isUnsure ? 'unknown' : filled > 0 ? 'applied' : 'none',
    untrusted: true,
  }
}

/** Waits for a choice to show as made: some pages ask their site first. */
function tickedScript(field: ToolInput): string {
  return `async page => {
    const field = page.getByRef(${JSON.stringify(textIn(field, 'ref'))})
    for (let look = 0; look < 20; look++) {
      await page.waitForTimeout(250)
      if (await field.isChecked({ timeout: 1000 }) === ${field.value === 'true'}) return
    }
    throw new Error('The click did not change its state')
  }`
}

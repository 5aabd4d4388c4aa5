import type { McpToolResult } from '@velmora/mcp'

/** What the server says of its tabs, without those of other tasks, and with places that count the own ones only. */
export function ownTabsOnly(
  answer: McpToolResult,
  places: readonly number[],
  isTabList: boolean,
): McpToolResult {
  const only = (text: string) =>
    text.replace(isTabList ? TAB_LIST : OPEN_TABS, (_, head: string, lines: string) => {
      const own = lines.split('\n').flatMap(line => {
        const [, place = '', rest = ''] = /^- (\d+)(:.*)$/s.exec(line) ?? []
        const index = places.indexOf(Number(place))
        return place && index >= 0 ? `- ${index}${rest}\n` : []
      })
      // The server names them only where there are several.
      if (!isTabList && own.length < 2) return ''
      return head + (own.join('') || NO_TABS)
    })
  const content = answer.content.map(part =>
    typeof part.text === 'string' ? { ...part, text: only(part.text) } : part,
  )
  return { ...answer, content }
}

const NO_TABS = 'No open tabs. Open an address first.\n'
const TAB_LIST = /^(### Result\n)((?:- \d+: .*(?:\n|$))+)/gm
const OPEN_TABS = /^(### Open tabs\n)((?:- \d+: .*(?:\n|$))+)/gm

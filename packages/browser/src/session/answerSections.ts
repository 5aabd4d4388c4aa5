import { type JsonRecord, textIn } from '@velmora/ground'

const SECTION_TITLES = [
  'Error',
  'Result',
  'Ran Playwright code',
  'Open tabs',
  'Page',
  'Modal state',
  'WebMCP tools',
  'Snapshot',
  'Events',
  'Paused',
] as const
export type SectionTitle = (typeof SECTION_TITLES)[number]

export interface AnswerSection {
  readonly title: SectionTitle
  readonly lines: readonly string[]
}

/** What the automation server says of the current page. */
export interface PageReport {
  readonly url: string
  readonly title: string | null
  /** Such as "404 Not Found"; the server leaves out what is fine. */
  readonly httpStatus: string | null
}

export interface TabEntry {
  readonly index: number
  readonly current: boolean
  readonly title: string | null
  readonly url: string | null
}

/** A dialog or file chooser that must be answered before anything else. */
export interface ModalState {
  readonly lines: readonly string[]
  readonly dialog: { readonly type: string; readonly message: string } | null
  /** It is a plain message, and nothing else is open. */
  readonly alertOnly: boolean
  readonly fileChooser: boolean
}

export function answerText(content: readonly JsonRecord[]): string {
  return content
    .filter(({ type }) => type === 'text')
    .map(block => textIn(block, 'text'))
    .join('\n')
}

/** What stands before the first heading belongs to no section. */
export function splitSections(text: string): readonly AnswerSection[] {
  const sections: { readonly title: SectionTitle; readonly lines: string[] }[] = []
  for (const line of linesOf(text)) {
    const title = SECTION_TITLES.find(each => line === `### ${each}`)
    if (title) sections.push({ title, lines: [] })
    else sections.at(-1)?.lines.push(line)
  }
  return sections
}

export function parsePageSection(lines: readonly string[]): PageReport | null {
  const [first = '', ...rest] = lines.filter(isFilled)
  const url = /^- Page URL: (\S+)$/.exec(first)?.[1]
  if (!url || !URL.canParse(url)) return null
  return {
    url,
    title: firstMatch(rest, /^- Page Title: (.*)$/s),
    httpStatus: firstMatch(rest, /^- HTTP status: (\d{3}(?: .*)?)$/s),
  }
}

export function parseTabLines(lines: readonly string[]): readonly TabEntry[] {
  return lines.flatMap(line => {
    const [, index, current, rest = ''] = /^- (\d+):( \(current\))? \[(.*)$/s.exec(line) ?? []
    if (!index) return []
    const entry = rest.replace(/ \[crashed\]$/, '')
    const parts = entry.endsWith(')') ? entry.slice(0, -1).split('](') : []
    const [title = null, url = ''] = parts.length === 2 ? parts : []
    return [{ index: Number(index), current: !!current, title, url: URL.canParse(url) ? url : null }]
  })
}

/** Its message may have many lines, and also ones that look like the server's own. */
const DIALOG =
  /^- \["(alert|confirm|prompt|beforeunload)" dialog with message "(.*)"\]: can be handled by browser_handle_dialog$/ms

/** A page can write lines into its dialog's message; they may make a dialog look graver, never more harmless. */
export function parseModalSection(lines: readonly string[], wholeText: string): ModalState {
  const filled = lines.filter(isFilled)
  const start = filled[0]?.startsWith('- ["') ? filled[0] : undefined
  const all = linesOf(wholeText)
  const told = start === undefined ? '' : all.slice(all.indexOf(start, all.indexOf(MODAL_HEAD))).join('\n')
  const [whole = '', type, message] = DIALOG.exec(told) ?? []
  const dialog = type !== undefined && message !== undefined ? { type, message: message.trim() } : null
  const isAlone = filled.every(line => whole.includes(line)) && all.filter(isState).length === 1
  return {
    lines: filled,
    dialog,
    alertOnly: isAlone && dialog?.type === 'alert',
    fileChooser: filled.some(line => line.startsWith('- [File chooser]')),
  }
}

const MODAL_HEAD = '### Modal state'

function isState(line: string): boolean {
  return line.startsWith('- [')
}

/** The snapshot's own text in a Snapshot section. */
export function extractYaml(lines: readonly string[]): string | null {
  const start = lines.findIndex(line => line.trim() === '```yaml')
  if (start < 0) return null
  const end = lines.findIndex((line, index) => index > start && line.trim() === '```')
  return end < 0 ? null : lines.slice(start + 1, end).join('\n')
}

function linesOf(text: string): readonly string[] {
  return text.split('\n').map(line => (line.endsWith('\r') ? line.slice(0, -1) : line))
}

function isFilled(line: string): boolean {
  return line.trim() !== ''
}

function firstMatch(lines: readonly string[], pattern: RegExp): string | null {
  for (const line of lines) {
    const found = pattern.exec(line)
    if (found) return found[1] ?? ''
  }
  return null
}

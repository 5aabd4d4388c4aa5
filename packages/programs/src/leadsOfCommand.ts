import { systemPath } from '@velmora/ground'
import { type Language, type Lead, UNCLEAR } from './Lead.ts'
import { scriptsAt } from './leadsOfJavaScript.ts'

type Scripted = Exclude<Language, 'shell'>

/** What a command of Node.js or Python runs. */
export function leadsOfCommand(language: Scripted, args: readonly string[], cwd: string): readonly Lead[] {
  const { harmless, code } = OPTIONS[language]
  if (args.length === 1 && IS_QUESTION.test(args[0] ?? '')) return []
  const at = args.findIndex(arg => !harmless.test(arg))
  const first = args[at]
  if (first === undefined) return [UNCLEAR]
  const text = args[at + 1]
  if (code.test(first)) return text === undefined ? [UNCLEAR] : [{ path: cwd, kind: language, text }]
  if (first.startsWith('-')) return [UNCLEAR]
  const path = systemPath().resolve(cwd, first)
  return language === 'python' ? [{ path, kind: 'python' }] : scriptsAt(path)
}

const IS_QUESTION = /^(?:-[vVh]|--version|--help)$/

/** Options that change nothing of what is run, and those behind which the program itself stands. */
const OPTIONS: Readonly<Record<Scripted, { readonly harmless: RegExp; readonly code: RegExp }>> = {
  javascript: {
    harmless:
      /^--(?:enable-source-maps|experimental-strip-types|no-deprecation|no-warnings|max-old-space-size=\d+)$/,
    code: /^(?:-e|-p|-pe|--eval|--print)$/,
  },
  python: { harmless: /^-(?:[BEIOPqsSuv]+|3(?:\.\d+)?)$/, code: /^-c$/ },
}

import { systemPath } from '@velmora/ground'
import { asksAboutItself } from './asksAboutItself.ts'
import { isPlainText } from './isPlainText.ts'
import { type Language, type Lead, UNCLEAR } from './Lead.ts'
import { scriptsAt } from './leadsOfJavaScript.ts'

type Scripted = Exclude<Language, 'shell'>

/** What a command of Node.js or Python runs. */
export function leadsOfCommand(language: Scripted, args: readonly string[], cwd: string): readonly Lead[] {
  const { harmless, code } = OPTIONS[language]
  if (asksAboutItself(language === 'javascript' ? 'node' : 'python', args)) return []
  const at = args.findIndex(arg => !harmless.test(arg))
  const [first = '', text] = args.slice(Math.max(at, 0))
  if (at >= 0 && code.test(first) && text !== undefined) return [{ path: cwd, kind: language, text }]
  if (at < 0 || first.startsWith('-')) return [UNCLEAR, ...filesNamed(args, cwd)]
  const path = systemPath().resolve(cwd, first)
  return language === 'python' ? [{ path, kind: 'python' }] : scriptsAt(path)
}

/** Whatever else they run, these are what the user reads in the command: "node --import=./a.js", "python -m build". */
function filesNamed(args: readonly string[], cwd: string): readonly Lead[] {
  const { join, resolve } = systemPath()
  return args.flatMap(arg => {
    const path = resolve(cwd, arg.replace(/^-[^=]*=/, ''))
    const module = /^[\w.]+$/.test(arg) ? join(cwd, ...arg.split('.')) : undefined
    const files = module === undefined ? [path] : [path, `${module}.py`, join(module, '__main__.py')]
    return files.filter(file => !isPlainText(file)).map(file => ({ path: file, kind: 'whole' }) as const)
  })
}

/** Options that change nothing of what is run, and those behind which the program itself stands. */
const OPTIONS: Readonly<Record<Scripted, { readonly harmless: RegExp; readonly code: RegExp }>> = {
  javascript: {
    harmless:
      /^--(?:enable-source-maps|experimental-strip-types|no-deprecation|no-warnings|max-old-space-size=\d+)$/,
    code: /^(?:-e|-p|-pe|--eval|--print)$/,
  },
  python: { harmless: /^-(?:[BEIOPqsSuv]+|3(?:\.\d+)?)$/, code: /^-c$/ },
}

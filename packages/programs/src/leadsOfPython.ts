import type { SyntaxNode } from '@lezer/common'
import { parser } from '@lezer/python'
import { systemPath } from '@velmora/ground'
import { type Lead, UNCLEAR } from './Lead.ts'
import { BUILT_IN_MODULES, OWN_MODULES } from './pythonModules.ts'

/**
 * What a script imports. `top` is the folder of the script that was started.
 */
export function leadsOfPython(text: string, folder: string, top: string): readonly Lead[] {
  const leads: Lead[] = [{ path: top, kind: 'beside' }]
  let isPlain = true
  const textOf = ({ from, to }: SyntaxNode) => text.slice(from, to)
  parser.parse(text).iterate({
    enter({ type, node }) {
      // The parser knows no "yield" without a value.
      if (type.isError && !/\byield\s*$/.test(text.slice(Math.max(node.from - 200, 0), node.from)))
        isPlain = false
      if (type.name === 'ImportStatement') {
        const modules = modulesIn(textOf(node))
        if (modules.some(name => RUNS_AS_MODULE.test(name) || RUNS_AS_MEMBER.test(name))) isPlain = false
        leads.push(...modules.flatMap(name => leadsTo(name, folder, top)))
      } else if (type.name === 'VariableName' && RUNS.test(textOf(node))) isPlain = false
      else if (type.name === 'MemberExpression' && RUNS_AS_MEMBER.test(textOf(node))) isPlain = false
    },
  })
  return isPlain ? leads : [...leads, UNCLEAR]
}

/** Every module that an import may load: "from a import b" loads a, and a.b if that is one. */
function modulesIn(statement: string): readonly string[] {
  const line = statement.replace(/#.*/g, '').replace(/[\s()\\]+/g, ' ')
  const names = (list: string) =>
    list.split(',').map(each =>
      each
        .trim()
        .replace(/ as .*/, '')
        .replaceAll(' ', ''),
    )
  const [, from, imported = ''] = /^from (.+?) ?import (.+)$/.exec(line) ?? []
  if (from === undefined) return names(line.replace(/^import /, ''))
  const module = from.replaceAll(' ', '')
  return [
    module,
    ...names(imported).map(name => (module.endsWith('.') ? module + name : `${module}.${name}`)),
  ]
}

/** A module with the packages around it. */
function leadsTo(module: string, folder: string, top: string): readonly Lead[] {
  const { join } = systemPath()
  const dots = /^\.*/.exec(module)?.[0].length ?? 0
  const start = dots === 0 ? top : join(folder, ...Array.from({ length: dots - 1 }, () => '..'))
  const parts = module
    .slice(dots)
    .split('.')
    .filter(part => part && part !== '*')
  const [first = ''] = parts
  const isOwn = dots > 0 || BUILT_IN_MODULES.has(first) || OWN_MODULES.has(first)
  return parts.map((_, index) => {
    const kind = index === 0 && !isOwn ? 'package' : 'module'
    return { path: join(start, ...parts.slice(0, index + 1)), kind, top }
  })
}

// The ways in which Python itself runs text, other programs, and code that a file or the network brings.

const RUNS = /^(?:__import__|__builtins__|compile|eval|exec)$/
const RUNS_AS_MODULE =
  /^(?:builtins|code|codeop|ctypes|doctest|imp|importlib|logging\.config|marshal|multiprocessing|pdb|pickle|pkgutil|profile|pty|runpy|shelve|subprocess|timeit|trace|zipimport)(?:\.|$)/
const RUNS_AS_MEMBER =
  /^(?:(?:os|posix|nt)\.(?:exec|fork|popen|posix_spawn|spawn|startfile|system)\w*|asyncio\.(?:create_)?subprocess\w*|sys\.(?:meta_path|modules|path|path_hooks))(?:\.|$)/

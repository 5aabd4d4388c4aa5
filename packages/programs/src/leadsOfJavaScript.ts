import { isBuiltin } from 'node:module'
import { fileURLToPath } from 'node:url'
import type { SyntaxNode } from '@lezer/common'
import { parser } from '@lezer/javascript'
import { systemPath } from '@velmora/ground'
import { type Lead, UNCLEAR } from './Lead.ts'

/** What a script loads. */
export function leadsOfJavaScript(text: string, folder: string): readonly Lead[] {
  const leads: Lead[] = []
  let isPlain = true
  const name = (specifier: string | undefined) => {
    const found = specifier === undefined ? undefined : modulesAt(specifier, folder)
    if (found) leads.push(...found)
    else isPlain = false
  }
  const textOf = ({ from, to }: SyntaxNode) => text.slice(from, to)
  PARSER.parse(withoutAttributes(text)).iterate({
    enter({ type, node }) {
      if (type.isError) isPlain = false
      switch (type.name) {
        case 'ImportDeclaration':
        case 'ExportDeclaration': {
          const from = node.getChild('String')
          if (from) name(literal(textOf(from)))
          break
        }
        case 'DynamicImport': {
          const from = node.getChild('String')
          name(from ? literal(textOf(from)) : undefined)
          break
        }
        case 'VariableName':
          if (textOf(node) === 'require' && node.nextSibling?.name === 'ArgList') {
            const from = node.nextSibling.getChild('String')
            name(from ? literal(textOf(from)) : undefined)
          } else if (!isHarmless(node, textOf)) isPlain = false
      }
    },
  })
  return isPlain ? leads : [...leads, UNCLEAR]
}

const PARSER = parser.configure({ dialect: 'ts' })

/** The parser doesn't know them. Everything else keeps its place. */
function withoutAttributes(text: string): string {
  return text.replace(/(?<=['"] *)with *\{ *type: *(['"])json\1 *\}/g, found => ' '.repeat(found.length))
}

/** Whether a name that stands for itself can't load or run anything else there. */
function isHarmless(node: SyntaxNode, textOf: (node: SyntaxNode) => string): boolean {
  const members = MEMBERS.get(textOf(node))
  if (!members) return true
  const parent = node.parent
  const member = parent?.name === 'MemberExpression' ? parent.getChild('PropertyName') : null
  if (member) return members.test(textOf(member))
  // "require.main === module" asks whether the script was started itself.
  return textOf(node) === 'module' && parent?.name === 'BinaryExpression'
}

/** The names by which a script gets at other code, with those of their members that don't. */
const MEMBERS: ReadonlyMap<string, RegExp> = new Map([
  ['eval', /^$/],
  ['Function', /^$/],
  ['WebAssembly', /^$/],
  ['global', /^$/],
  ['globalThis', /^$/],
  ['module', /^exports$/],
  ['require', /^main$/],
  [
    'process',
    /^(?:abort|arch|argv|cwd|emitWarning|env|exit|exitCode|hrtime|memoryUsage|nextTick|off|on|once|pid|platform|stderr|stdin|stdout|uptime|version|versions)$/,
  ],
])

/** Modules of Node.js that run no other program, and load no other code. */
const HARMLESS_MODULES = new Set(
  `assert assert/strict async_hooks buffer console constants crypto dgram dns dns/promises events fs fs/promises http
  http2 https net os path path/posix path/win32 perf_hooks querystring readline readline/promises stream
  stream/consumers stream/promises stream/web string_decoder timers timers/promises tls tty url util util/types
  zlib`.split(/\s+/),
)

/** Everything that a module's name could stand for, since what is found first can change. */
function modulesAt(specifier: string, folder: string): readonly Lead[] | undefined {
  const { isAbsolute, join, resolve } = systemPath()
  const name = specifier.replace(/^node:/, '')
  if (HARMLESS_MODULES.has(name)) return []
  if (isBuiltin(specifier)) return undefined
  const isPlace = /^\.{1,2}(?:\/|$)/.test(specifier) || isAbsolute(specifier)
  if (isPlace || specifier.startsWith('file:')) {
    const place = isPlace ? resolve(folder, specifier) : fileURLToPath(specifier)
    return scriptsAt(place)
  }
  const [, installed] = /^((?:@[\w.-]+\/)?[a-z\d][\w.-]*)(?:\/[\w./-]+)?$/i.exec(specifier) ?? []
  if (installed === undefined || name !== specifier) return undefined
  return foldersUpwards(folder).map(each => ({
    path: join(each, 'node_modules', installed, 'package.json'),
    kind: 'installed',
  }))
}

const ENDINGS = ['.js', '.cjs', '.mjs', '.ts', '.json', '.node']

/** What Node.js may take when it is given a place: it completes names, and looks into folders. */
export function scriptsAt(place: string): readonly Lead[] {
  const { join } = systemPath()
  const files = ['', ...ENDINGS].map(ending => place + ending)
  const inside = ENDINGS.map(ending => join(place, `index${ending}`))
  return [
    ...[...files, ...inside].map(
      path => ({ path, kind: path.endsWith('.json') ? 'data' : 'javascript' }) as const,
    ),
    { path: join(place, 'package.json'), kind: 'manifest' },
  ]
}

/** Where the settings of a folder say that its script is. */
export function leadsOfManifest(text: string, folder: string): readonly Lead[] {
  const [, main] = /"main"\s*:\s*"([^"]*)"/.exec(text) ?? []
  if (main === undefined) return []
  return main.includes('\\') ? [UNCLEAR] : scriptsAt(systemPath().join(folder, main))
}

function foldersUpwards(folder: string): readonly string[] {
  const above = systemPath().dirname(folder)
  return above === folder ? [folder] : [folder, ...foldersUpwards(above)]
}

/** What a text in quotes says, unless some of it is spelt in another way. */
function literal(quoted: string): string | undefined {
  return quoted.includes('\\') ? undefined : quoted.slice(1, -1)
}

import { type Indentation, indentationIn } from '../editor/indentation.ts'
import { readText } from './diskFile.ts'
import { folderOf, nameOf } from './paths.ts'

/** Some of them may be as new. */
const MOST_READ = 4

/** How the project indents files of that kind, as the nearest ones show it. */
export async function indentationBeside(path: string): Promise<Indentation | undefined> {
  const kind = kindOf(path)
  if (!kind) return undefined
  const { files } = await velmora.code('files').catch(() => ({ files: [] }))
  const others = files
    .filter(each => each !== path && kindOf(each) === kind)
    .map(each => ({ path: each, far: distance(path, each) }))
    .toSorted((a, b) => a.far - b.far)
  for (const other of others.slice(0, MOST_READ)) {
    const text = (await readText(other.path))?.text
    const indentation = text && indentationIn(text, nameOf(path))
    if (indentation) return indentation
  }
  return undefined
}

/** By their endings; JavaScript and its relatives are one. */
function kindOf(path: string): string {
  const [, ending = ''] = /[^.]\.([^.]+)$/.exec(nameOf(path).toLowerCase()) ?? []
  return ending.replace(/^[cm]?[jt]sx?$/, 'js')
}

/** How many folders lie between two files. */
function distance(path: string, other: string): number {
  const [from, to] = [path, other].map(each => folderOf(each).split('/').filter(Boolean))
  if (!from || !to) return 0
  const shared = from.findIndex((name, at) => name !== to[at])
  return from.length + to.length - 2 * (shared < 0 ? from.length : shared)
}

import { lstat } from 'node:fs/promises'
import { ifPresent, parseJson, systemPath } from '@velmora/ground'
import type { GitLine } from './gitLine.ts'
import { lookInto } from './lookWithGit.ts'
import type { DroppedFiles } from './PreparedGit.ts'
import type { Repository } from './Repository.ts'
import type { Git } from './settings.ts'
import { type Use, useOf } from './useOf.ts'

/** What a command takes away of the project's files that git couldn't bring back. */
export async function droppedFiles(
  line: GitLine,
  folder: string,
  repository: Repository,
  { file, env }: Git,
): Promise<DroppedFiles | undefined> {
  const { tree } = repository
  if (!tree || !drops(useOf(line, () => true))) return undefined
  // Its words are read below.
  const git = { file, env: { ...env, LC_ALL: 'C', LANGUAGE: 'en' } }
  const look: Look = async (...args) => {
    const { ok, out } = await lookInto(repository, folder, args, git)
    return ok ? out : undefined
  }
  const [first] = useOf(line)?.given.words ?? []
  const namesVersion =
    first !== undefined &&
    VERSION_FIRST.includes(line.command) &&
    (await look('rev-parse', '--verify', '-q', `${first}^{commit}`)) !== undefined
  const use = useOf(line, word => !(namesVersion && word === first))
  if (!drops(use)) return undefined
  return line.command === 'clean'
    ? { unknown: await cleaned(use, line, folder, look), changed: [] }
    : replaced(use, line, namesVersion ? first : undefined, tree, look)
}

type Look = (...args: string[]) => Promise<string | undefined>

/** Before the names of files they may have that of a version. */
const VERSION_FIRST = ['checkout', 'reset', 'switch']

function drops(use: Use | undefined): use is Use {
  return use?.before === 'lost' && use.changes === 'files'
}

async function cleaned(
  { given }: Use,
  { rest }: GitLine,
  folder: string,
  look: Look,
): Promise<readonly string[]> {
  const { options, values, words, paths } = given
  const kinds = ['-d', '-x', '-X'].filter(name => options.has(name))
  const forces = rest.flatMap(word =>
    word.startsWith('--f') ? word : (/^-\w+/.exec(word)?.[0].match(/f/g) ?? []),
  )
  // Given twice, it takes repositories, too.
  const force = forces.length > 1 ? ['-ff'] : []
  const excluded = values.map(([, pattern]) => `--exclude=${pattern}`)
  const args = ['-n', ...kinds, ...force, ...excluded, '--', ...words, ...paths]
  const told = (await look('-c', 'core.quotepath=false', 'clean', ...args)) ?? ''
  return [...told.matchAll(/^Would remove (.*)$/gm)].map(([, name = '']) => {
    // A name with a quote or a line break in it stands there as a text of JSON.
    const plain = name.startsWith('"') ? String(parseJson(name) ?? name) : name
    return systemPath().resolve(folder, plain) + (plain.endsWith('/') ? '/' : '')
  })
}

async function replaced(
  { given }: Use,
  { command }: GitLine,
  first: string | undefined,
  tree: string,
  look: Look,
): Promise<DroppedFiles> {
  const version = given.values.find(([name]) => /^(?:-s|--source)$/.test(name))?.[1] ?? first
  const words = given.words.slice(first === undefined ? 0 : 1)
  const paths = WITH_PATHS.includes(command) ? [...words, ...given.paths] : []
  const among = async (...args: string[]) => {
    const names = ['--name-only', '--no-renames', '--no-relative', '-z']
    const told = (await look('diff', ...names, ...args, '--', ...paths)) ?? ''
    return told
      .split('\0')
      .filter(Boolean)
      .map(name => systemPath().join(tree, name))
  }
  // What is noted for the next commit stays there where files are brought back from it.
  const isFromNotes = version === undefined && paths.length > 0 && command !== 'rm'
  const changed = await among('--diff-filter=d', ...(isFromNotes ? [] : ['HEAD']))
  // To git they are gone, since it doesn't know what lies in their place.
  const lacking = version === undefined ? [] : await among('--diff-filter=D', version)
  const present = await Promise.all(lacking.map(place => ifPresent(lstat(place))))
  return { unknown: lacking.filter((_, index) => present[index]), changed }
}

const WITH_PATHS = ['checkout', 'restore', 'rm', 'mv']

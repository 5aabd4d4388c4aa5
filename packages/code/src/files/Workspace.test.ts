import { execFileSync } from 'node:child_process'
import {
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { describe, expect, test } from 'vitest'
import { Workspace } from './Workspace.ts'

function project(files: Readonly<Record<string, string | Buffer>> = {}) {
  const folder = temporaryFolder()
  const root = join(folder, 'project')
  mkdirSync(root)
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), content)
  }
  return { folder, root, workspace: new Workspace(root) }
}

describe('paths', () => {
  test('stay inside the folder, however they are written', () => {
    const { workspace, root, folder } = project({ 'docs/a.txt': '' })
    symlinkSync(root, join(folder, 'link'))
    const linked = new Workspace(join(folder, 'link'))
    for (const path of ['', '.', '/', './', root]) expect(linked.rel(linked.resolve(path)), path).toBe('')
    for (const path of ['/docs/a.txt', './docs//a.txt', 'x/../docs/a.txt', join(root, 'docs/a.txt')])
      for (const each of [workspace, linked]) expect(each.rel(each.resolve(path)), path).toBe('docs/a.txt')
    expect(linked.rel(linked.resolve(join(folder, 'link/new/a')))).toBe('new/a')
    expect(workspace.resolve('')).toBe(root)
    for (const path of ['..\\x', './../x', 'a/../../project2', join(folder, 'other/a'), '/new/a'])
      expect(() => workspace.resolve(path)).toThrow('That path is outside the open folder.')
    for (const path of [7, 'a\0b']) expect(() => workspace.resolve(path)).toThrow('That path is not valid.')
  })

  test('lead nowhere else by links', async () => {
    const { folder, root, workspace } = project({ 'in.txt': 'in' })
    writeFileSync(join(folder, 'secret'), 'out')
    symlinkSync(folder, join(root, 'up'))
    symlinkSync(join(folder, 'new'), join(root, 'dangling'))
    symlinkSync('in.txt', join(root, 'inside'))
    expect(() => workspace.resolve('up/secret')).toThrow('That path leads outside the open folder.')
    expect(() => workspace.resolve('up/new/file', true)).toThrow('That path leads outside the open folder.')
    await expect(workspace.write('dangling', 'x')).rejects.toThrow('ENOENT')
    expect((await workspace.read('inside')).content).toBe('in')

    // The links themselves are the project's.
    await workspace.rename('dangling', 'broken')
    for (const link of ['broken', 'up']) await workspace.remove(link)
    await expect(workspace.list('')).resolves.toHaveLength(2)
    expect(readFileSync(join(folder, 'secret'), 'utf8')).toBe('out')
  })

  test('never write where git keeps the programs that it runs', async () => {
    const { root, workspace } = project({
      '.git/config': 'text',
      'module/.git': 'gitdir: x',
      '.gitignore': '',
    })
    symlinkSync('.git', join(root, 'meta'))
    const places = ['.git', '.git/config', '.GIT/config', '.git. /config', '.git::$DATA', 'meta/config']
    for (const path of [...places, 'module/.git'])
      expect(() => workspace.resolve(path, true), path).toThrow('Velmora does not write inside .git.')
    expect((await workspace.read('.git/config')).content).toBe('text')
    for (const path of ['.gitignore', '.github/ci.yml', 'a.git/x'])
      expect(workspace.resolve(path, true)).toBe(join(root, path))
  })
})

test('a folder lists its folders first and numbers by their value', async () => {
  const { root, workspace } = project({ 'b10/x': '', 'B2/x': '', 'a/x': '', 'z.txt': 'four', '.git/x': '' })
  writeFileSync(join(root, '.DS_Store'), '')
  symlinkSync('a', join(root, 'link'))
  const entries = await workspace.list('/')
  expect(entries.map(({ name, kind, size }) => [name, kind, size])).toEqual([
    ['a', 'dir', null],
    ['B2', 'dir', null],
    ['b10', 'dir', null],
    ['link', 'dir', null],
    ['z.txt', 'file', 4],
  ])
})

test('the list of all files leaves out links and what programs made', async () => {
  const files = {
    'b.ts': '',
    'B.ts': '',
    'src/a.ts': '',
    'src/node_modules/x.js': '',
    '.git/x': '',
    '.env': '',
  }
  const { root, workspace } = project(files)
  symlinkSync('src', join(root, 'link'))
  expect(await workspace.files()).toEqual({ files: ['.env', 'B.ts', 'b.ts', 'src/a.ts'], truncated: false })
})

test('reading tells text from what is binary or too large', async () => {
  const limit = 2 * 1024 * 1024
  const { workspace } = project({
    empty: '',
    full: 'x'.repeat(limit),
    over: 'x'.repeat(limit + 1),
    binary: `${'x'.repeat(7_999)}\0`,
    late: `${'x'.repeat(8_000)}\0`,
  })
  const read = async (path: string) => {
    const { content, binary, tooLarge } = await workspace.read(path)
    return [content?.length, binary, tooLarge]
  }
  expect(await read('empty')).toEqual([0, false, false])
  expect(await read('full')).toEqual([limit, false, false])
  expect(await read('over')).toEqual([undefined, false, true])
  expect(await read('binary')).toEqual([undefined, true, false])
  expect(await read('late')).toEqual([8_001, false, false])
  await expect(workspace.read('')).rejects.toThrow('That is a folder.')
  expect(await workspace.readText('missing')).toBeNull()
})

test('a file keeps the form that it has', async () => {
  const { root, workspace } = project({
    'latin.py': Buffer.from('caf\xe9 = 1\n', 'latin1'),
    'windows.txt': '\uFEFFone\r\ntwo\r\n',
  })
  const text = (await workspace.readText('latin.py')) ?? ''
  await workspace.write('latin.py', text.replace('1', '2'))
  expect(readFileSync(join(root, 'latin.py'), 'latin1')).toBe('caf\xe9 = 2\n')
  await expect(workspace.write('latin.py', '→')).rejects.toThrow('latin.py was not saved')
  symlinkSync('windows.txt', join(root, 'link'))
  await workspace.write('link', 'one\n2\n')
  expect(lstatSync(join(root, 'link')).isSymbolicLink()).toBe(true)
  expect(readFileSync(join(root, 'windows.txt'), 'utf8')).toBe('\uFEFFone\r\n2\r\n')
})

test('a text replaces only the version that it is meant for', async () => {
  const { root, workspace } = project({ 'app.log': 'one\n' })
  const { version } = await workspace.read('app.log')
  writeFileSync(join(root, 'app.log'), 'x'.repeat(3_000_000))
  const kept = await workspace.write('app.log', 'one!\n', version)
  expect(await workspace.read('app.log')).toMatchObject({ size: 3_000_000, tooLarge: true })
  expect(await workspace.write('app.log', 'one!\n', null)).toEqual(kept)
  if (!('present' in kept)) throw new Error('It was replaced.')
  await workspace.write('app.log', 'one!\n', kept.present)
  // What is there already needs no question.
  expect(await workspace.write('app.log', 'one!\n', version)).toMatchObject({ after: 'one!\n' })
})

test('items are made, moved and removed, and none replaces another', async () => {
  const { root, workspace } = project({ 'a.txt': 'a', 'b.txt': 'b' })
  expect(await workspace.create('x/y/new.txt', 'file')).toEqual({
    name: 'new.txt',
    path: 'x/y/new.txt',
    kind: 'file',
    size: 0,
  })
  await expect(workspace.create('x/y/new.txt', 'dir')).rejects.toThrow('new.txt already exists.')
  await expect(workspace.rename('a.txt', 'b.txt')).rejects.toThrow('b.txt already exists.')
  await workspace.rename('a.txt', 'deep/er/a.txt')
  expect(readFileSync(join(root, 'deep/er/a.txt'), 'utf8')).toBe('a')
  // Two names of one file, as a system that ignores case would answer.
  linkSync(join(root, 'b.txt'), join(root, 'B.txt'))
  await workspace.rename('b.txt', 'B.txt')
  await workspace.remove('deep')
  await workspace.remove('deep')
  writeFileSync(join(root, 'x\\y'), '')
  await workspace.remove('x\\y')
  expect(existsSync(join(root, 'deep'))).toBe(false)
  expect(existsSync(join(root, 'x/y/new.txt'))).toBe(true)
  for (const path of ['', '.', '/'])
    await expect(workspace.remove(path)).rejects.toThrow('The open folder itself is not removed from here.')
})

test('a new file goes with the folders that were made for it, once they are empty', async () => {
  const { root, workspace } = project({ 'src/a': '' })
  for (const path of ['src/new/b', 'src/new/deep/c']) await workspace.write(path, '')
  await workspace.remove('src/new/b', true)
  expect(existsSync(join(root, 'src/new/deep/c'))).toBe(true)
  await workspace.remove('src/new/deep/c', true)
  expect(existsSync(join(root, 'src/new'))).toBe(false)
  await workspace.remove('src/a', true)
  expect(existsSync(join(root, 'src'))).toBe(true)
})

test('a project whose folder is gone says so, and is not made anew', async () => {
  const { folder, root, workspace } = project()
  renameSync(root, join(folder, 'moved'))
  await expect(workspace.write('a.txt', 'x')).rejects.toThrow('is not there any more')
  expect(existsSync(root)).toBe(false)
})

describe('search', () => {
  test('finds the first match of each line', async () => {
    const long = `${'-'.repeat(500)}Needle${'-'.repeat(494)}`
    const { workspace } = project({
      'a.txt': 'axb a.b\r\nneedle needle\rneedle\n',
      'b/long.txt': long,
      'binary.bin': 'needle\0',
      'dist/a.txt': 'needle',
    })
    expect(await workspace.search('needle', {})).toEqual({
      matches: [
        { path: 'a.txt', line: 2, col: 1, text: 'needle needle\rneedle' },
        { path: 'b/long.txt', line: 1, col: 501, text: long.slice(380, 780) },
      ],
      truncated: false,
    })
    const columns = async (query: string, options: object) =>
      (await workspace.search(query, options)).matches.map(({ col }) => col)
    expect(await columns('a.b', {})).toEqual([5])
    expect(await columns('a.b', { regex: true })).toEqual([1])
    expect(await columns('Needle', { caseSensitive: true })).toEqual([501])
    expect(await columns('^', { regex: true })).toEqual([1, 1, 1, 1])
    await expect(workspace.search('(', { regex: true })).rejects.toThrow('not a valid regular expression')
  })

  test('knows what the user keeps in folders that programs usually fill', async () => {
    const { root, workspace } = project({ 'bin/cli.js': 'needle', 'bin/made.o': 'needle', 'a.txt': '' })
    for (const args of [
      ['init', '-q'],
      ['add', 'bin/cli.js'],
    ])
      execFileSync('git', args, { cwd: root })
    expect((await workspace.files()).files).toEqual(['a.txt', 'bin/cli.js'])
    expect((await workspace.search('needle', {})).matches).toHaveLength(1)
    // Nobody ever writes to it.
    rmSync(join(root, 'bin/cli.js'))
    execFileSync('mkfifo', ['bin/cli.js'], { cwd: root })
    expect((await workspace.search('needle', {})).matches).toEqual([])
  })

  test('ends with a pattern that never would', async () => {
    const { workspace } = project({ 'a.txt': `${'a'.repeat(40)}!` })
    await expect(workspace.search('(a+)+$', { regex: true })).rejects.toThrow('takes too long')
    expect((await workspace.search('a+!', { regex: true })).matches).toHaveLength(1)
  })

  test('stops at 2,000 matches', async () => {
    const { workspace } = project({ 'a.txt': 'x\n'.repeat(1_999), 'b.txt': 'x\nx', 'c.txt': 'x' })
    const { matches, truncated } = await workspace.search('x', {})
    expect([matches.length, matches.at(-1)?.path, truncated]).toEqual([2_000, 'b.txt', true])
  })
})

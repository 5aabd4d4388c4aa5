import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { until } from '@velmora/ground'
import { beforeEach, expect, test, vi } from 'vitest'
import { openCode } from './testing/openCode.ts'

// The user's own start-up files would take their time.
beforeEach(() => {
  vi.stubEnv('SHELL', '/bin/sh')
  return () => vi.unstubAllEnvs()
})

test('nothing but the known operations is answered, and none without a project', async () => {
  const { service, code } = await openCode()
  await expect(service.handle('constructor', {})).rejects.toThrow(
    /^The Code action must be one of: state, openFolder, .*, addPlugin, pluginCommand\.$/,
  )
  await code('closeFolder')
  for (const operation of ['files', 'tasks', 'git'])
    await expect(service.handle(operation, undefined)).rejects.toThrow('Open a folder first.')
  await expect(service.handle('read', { path: 7 })).rejects.toThrow('Open a folder first.')
  await expect(service.handle('write', { path: 'a' })).rejects.toThrow(
    'The file content must be text under 5 MB.',
  )
  await expect(service.handle('read', { path: 'a', __proto__: null, x: 1 })).rejects.toThrow(
    'The file has an unexpected field "x".',
  )
  await expect(service.handle('kill', { runId: 'run_1' })).rejects.toThrow('That is not a command id.')
  await expect(service.handle('cancel', { chatId: 'cc_1' })).rejects.toThrow('That is not a request id.')
})

test('the open folder and the recent ones are remembered', async () => {
  const { home, root, code, create, picks } = await openCode()
  expect(await code('state')).toEqual({
    root,
    name: 'project',
    recents: [{ path: root, name: 'project' }],
    git: false,
  })
  const other = join(home, 'other')
  mkdirSync(join(other, '.git'), { recursive: true })
  picks.push(other)
  expect(await code('openFolder')).toMatchObject({ root: other, git: true })
  expect((await code('openRecent', { path: root })).recents.map(({ name }) => name)).toEqual([
    'project',
    'other',
  ])
  await expect(code('openRecent', { path: home })).rejects.toThrow('That folder is not in your recent list.')

  rmSync(other, { recursive: true })
  const again = create()
  expect(await again.handle('state', undefined)).toEqual(await code('state'))
  await expect(again.handle('openRecent', { path: other })).rejects.toThrow('That folder no longer exists.')
})

test('a part of a larger project leads to that project', async () => {
  const { home, root, code, picks } = await openCode({ a: '', 'left-out/a': '' })
  expect(await code('git')).toEqual({ partOf: null })
  execFileSync('git', ['init', '-q', '-b', 'main'], { cwd: home })
  writeFileSync(join(home, '.gitignore'), 'left-out\n')
  const partOf = { path: home, name: basename(home) }
  expect(await code('git')).toEqual({ partOf: { ...partOf, hasFiles: false } })
  for (const args of ['add project', '-c user.name=a -c user.email=a commit -m First'])
    execFileSync('git', args.split(' '), { cwd: home })
  expect(await code('git')).toEqual({ partOf: { ...partOf, hasFiles: true } })
  expect(await code('openAround')).toMatchObject({ root: home, git: true })
  expect(await code('git')).toMatchObject({ branch: 'main' })
  picks.push(join(root, 'left-out'))
  await code('openFolder')
  expect(await code('git')).toEqual({ partOf: null })
  await expect(code('openAround')).rejects.toThrow('left-out belongs to no other project.')
})

test('settings that are damaged, or of another version, don’t stop it', async () => {
  const { home, create, root, code } = await openCode()
  const file = join(home, 'code.json')
  writeFileSync(file, JSON.stringify({ root, recents: null, plugins: { prettier: 'yes' }, later: [1] }))
  const next = create()
  expect(await next.handle('state', undefined)).toMatchObject({ root, recents: [] })
  await next.handle('closeFolder', undefined)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ root: null, recents: [], later: [1] })
  writeFileSync(file, '{')
  expect(await create().handle('state', undefined)).toMatchObject({ root: null, recents: [] })
  await code('state')
})

test('new projects start with what their kind needs', async () => {
  const { home, code } = await openCode()
  expect(await code('newProject', { name: ' My App ', template: 'node' })).toMatchObject({ name: 'My App' })
  expect(await code('tasks')).toMatchObject([{ command: 'npm start' }, { command: 'npm test' }])
  const manifest = await code('read', { path: 'package.json' })
  expect(manifest.content).toContain('"name": "my-app"')
  await expect(code('newProject', { name: 'My App', template: 'web' })).rejects.toThrow(
    `A project called My App already exists in ${join(home, 'projects')}.`,
  )
  await expect(code('newProject', { name: '../x', template: 'web' })).rejects.toThrow('Use letters, numbers')

  const { runId } = await code('run', { command: 'node --test; node index.js' })
  expect(runId).toMatch(/^run_/)
})

test('closing the folder ends its commands', async () => {
  const { code, runs } = await openCode()
  const { runId } = await code('run', { command: 'sleep 60', label: 'Wait' })
  await code('closeFolder')
  await until(() => runs.some(({ t }) => t === 'exit'), 20_000)
  expect(runs).toMatchObject([
    { runId, t: 'start', label: 'Wait' },
    { runId, t: 'exit', code: null },
  ])
})

test('a plug-in of the user’s own works on the saved file, and on no other', async () => {
  const { home, root, code, picks, runs, read } = await openCode()
  const folder = join(home, 'plugin')
  mkdirSync(folder)
  const commands = [{ id: 'mark', title: 'Mark', command: 'echo marked >> {file}' }]
  const manifest = { id: 'mark', name: 'Marker', commands: [...commands, { id: 'broken' }], onSave: 'mark' }
  picks.push(folder)
  await expect(code('addPlugin')).rejects.toThrow('That folder has no velmora-plugin.json.')
  writeFileSync(join(folder, 'velmora-plugin.json'), JSON.stringify(manifest))
  picks.push(folder)
  expect((await code('addPlugin')).at(-1)).toMatchObject({ id: 'user-mark', waits: true, folder })
  const agree = async (programs: string) => {
    const question = await code('setPlugin', { id: 'user-mark', enabled: true })
    if (!('programs' in question)) throw new Error('Nobody was asked.')
    expect(question.programs).toBe(programs)
    await code('setPlugin', { id: 'user-mark', enabled: true, read: question.digest })
  }
  await agree('Mark, at each save: echo marked >> {file}')

  const saved = await code('write', { path: 'src//x;touch pwned;.txt', content: 'text\n' })
  expect(saved).toMatchObject({ ranOnSave: 'Marker' })
  await until(() => runs.some(({ t }) => t === 'exit'), 20_000)
  expect(read('src/x;touch pwned;.txt')).toBe('text\nmarked\n')
  expect(existsSync(join(root, 'pwned'))).toBe(false)
  // Without its "$" the name would be that of another file.
  expect(await code('write', { path: 'routes/$id.tsx', content: '' })).toMatchObject({ ranOnSave: null })

  await code('setPlugin', { id: 'user-mark', enabled: false })
  expect(await code('write', { path: 'a.txt', content: '' })).toMatchObject({ ranOnSave: null })
  const call = { pluginId: 'user-mark', commandId: 'mark' }
  await expect(code('pluginCommand', call)).rejects.toThrow('Turn Marker on first.')
  await code('setPlugin', { id: 'user-mark', enabled: true })
  await expect(code('pluginCommand', call)).rejects.toThrow('Open a file first')

  // Whoever can change its file mustn't inherit the answer.
  const changed = { ...manifest, commands: [{ ...commands[0], command: 'touch pwned' }] }
  writeFileSync(join(folder, 'velmora-plugin.json'), JSON.stringify(changed))
  expect(await code('write', { path: 'a.txt', content: 'a' })).toMatchObject({
    ranOnSave: null,
    heldBack: 'Marker waits for you to turn it on again under Plugins',
  })
  await expect(code('pluginCommand', call)).rejects.toThrow('Turn Marker on first.')
  await agree('Mark, at each save: touch pwned')
  expect(await code('write', { path: 'a.txt', content: 'b' })).toMatchObject({ ranOnSave: 'Marker' })
})

test('Prettier follows no script beside a file before the user has read it, also where they ask it to format', async () => {
  const { code } = await openCode({ 'a.js': '', 'src/.prettierrc.js': '', 'src/b.js': '' })
  await code('setPlugin', { id: 'prettier', enabled: true })
  const call = { pluginId: 'prettier', commandId: 'format', path: 'src/b.js' }
  await expect(code('pluginCommand', call)).rejects.toThrow('Turn Prettier on first.')
  expect(await code('setPlugin', { id: 'prettier', enabled: true })).toMatchObject({
    programs: 'src/.prettierrc.js',
  })
})

test('a command of Git sync has git run only what the user has read', async () => {
  const { code, root, runs } = await openCode()
  execFileSync('git', ['init', '-q'], { cwd: root })
  execFileSync('git', ['config', 'core.fsmonitor', 'touch ran; false'], { cwd: root })
  const run = (commandId: string, read?: string) =>
    code('pluginCommand', { pluginId: 'git-sync', commandId, ...(read && { read }) })
  const hasEnded = (count: number) =>
    until(() => runs.filter(({ t }) => t === 'exit').length === count, 20_000)
  expect(await run('log')).toHaveProperty('runId')
  expect(await hasEnded(1)).toBe(true)
  const question = await run('pull')
  expect(question).toMatchObject({ programs: 'touch ran; false (core.fsmonitor in .git/config)' })
  expect(await run('pull', 'digest' in question ? question.digest : '')).toHaveProperty('runId')
  expect(await hasEnded(2)).toBe(true)
  expect(runs).toContainEqual(expect.objectContaining({ command: 'git pull', label: 'Git sync: Pull' }))
})

test('one theme is on at a time, and only Git sync at first', async () => {
  const { code } = await openCode()
  const on = (plugins: Awaited<ReturnType<typeof code<'setPlugin'>>>) =>
    'programs' in plugins ? plugins : plugins.filter(({ enabled }) => enabled).map(({ id }) => id)
  const plugins = await code('plugins')
  expect([plugins.length, on(plugins)]).toEqual([20, ['git-sync']])
  await code('setPlugin', { id: 'theme-midnight', enabled: true })
  expect(on(await code('setPlugin', { id: 'theme-ember', enabled: true }))).toEqual([
    'git-sync',
    'theme-ember',
  ])
  expect(on(await code('setPlugin', { id: 'theme-ember', enabled: false }))).toEqual(['git-sync'])
  await expect(code('setPlugin', { id: 'nothing', enabled: true })).rejects.toThrow('not installed')
})

import { undo } from '@codemirror/commands'
import { EditorState } from '@codemirror/state'
import { beforeEach, expect, test, vi } from 'vitest'
import { drafts } from '../../store/drafts.ts'
import { CodeProject } from '../../testing/codeProject.ts'
import { type Answers, ScriptedBridge } from '../../testing/scriptedBridge.ts'
import type { Choose } from '../useQuestion.tsx'
import { EditorTabs } from './EditorTabs.ts'
import { finishEdit, startEdit, textAround } from './inlineEdits.ts'
import { KeptFiles } from './KeptFiles.ts'
import { OpenFiles } from './OpenFiles.ts'

const LABEL = 'Proposed by the AI'

let project: CodeProject
let bridge: ScriptedBridge
let tabs: EditorTabs
let files: OpenFiles
const ask = vi.fn(async (_question: string, _action: string) => true)
const choose = vi.fn<Choose>()
const notify = vi.fn()

beforeEach(() => {
  start(new CodeProject({ 'a.ts': 'one\ntwo\n', 'b.ts': 'b\n' }))
})

function start(made: CodeProject): void {
  project = made
  bridge = new ScriptedBridge(project.answers)
  vi.stubGlobal('velmora', bridge.bridge)
  ask.mockReset().mockResolvedValue(true)
  choose.mockReset()
  notify.mockReset()
  tabs = new EditorTabs({
    onSave() {},
    onInlineEdit() {},
    onAddToChat() {},
    complete: async () => '',
    completionOn: () => false,
    mayFind: async () => true,
  })
  files = new OpenFiles({ tabs, ask, choose, notify, onReloaded() {}, restored: Promise.resolve() })
}

/** Types at the start of the open file. */
function type(text: string, from = 0, to = from): void {
  if (tabs.active) tabs.apply(tabs.active, { changes: { from, to, insert: text } })
}

const shown = () => tabs.active?.state.doc.toString()
const tabOf = (path: string) => tabs.getTabs().tabs.find(tab => tab.path === path)

test('an edit taken back leaves a file clean', async () => {
  project.files.set('a.ts', 'one\r\ntwo\r\n')
  await files.open('a.ts')
  type('x')
  expect(tabOf('a.ts')?.dirty).toBe(true)
  type('', 0, 1)
  expect(tabOf('a.ts')?.dirty).toBe(false)
})

test('what is typed during a save stays unsaved, and a failed save loses nothing', async () => {
  await files.open('a.ts')
  type('x')
  const saved = files.save('a.ts')
  await vi.waitFor(() => expect(project.files.get('a.ts')).toBe('xone\ntwo\n'), 10_000)
  type('y')
  await saved
  expect(tabOf('a.ts')?.dirty).toBe(true)

  await files.open('b.ts')
  bridge.answer(new CodeProject({}, { write: () => Promise.reject(new Error('The disk is full.')) }).answers)
  await files.save('a.ts')
  expect(tabOf('a.ts')).toMatchObject({ dirty: true, problem: 'The disk is full.' })
  bridge.answer(project.answers)
  await files.save('a.ts')
  expect(tabOf('a.ts')).toMatchObject({ dirty: false, problem: null })
})

test('the last wish wins, and two quick presses open one tab', async () => {
  await Promise.all([files.open('a.ts'), files.open('a.ts'), files.open('b.ts')])
  expect(tabs.getTabs()).toMatchObject({ active: 'b.ts', tabs: [{ path: 'a.ts' }, { path: 'b.ts' }] })
})

test('changes from elsewhere come into a clean file, and are not overwritten without a question', async () => {
  await files.open('a.ts')
  project.files.set('a.ts', 'one\ntwo\nthree\n')
  await files.reloadClean()
  expect(shown()).toBe('one\ntwo\nthree\n')
  expect(tabOf('a.ts')?.dirty).toBe(false)
  const takenBack = vi.fn()
  const { state = EditorState.create() } = tabs.active ?? {}
  undo({ state, dispatch: change => takenBack(change.newDoc.toString()) })
  expect(takenBack).toHaveBeenCalledWith('one\ntwo\n')

  type('x')
  project.files.set('a.ts', 'from git\n')
  await files.reloadClean()
  expect(shown()).toBe('xone\ntwo\nthree\n')
  expect(tabOf('a.ts')?.changedElsewhere).toBe(true)
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('from git\n')
  choose.mockResolvedValue('Save over it')
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('xone\ntwo\nthree\n')
})

test('a file that a change of branch took away says so, and comes back only after a question', async () => {
  await files.open('a.ts')
  project.files.delete('a.ts')
  await files.reloadActive()
  expect(tabOf('a.ts')).toMatchObject({ gone: true, dirty: false })
  ask.mockResolvedValue(false)
  expect(await files.save('a.ts')).toBe(false)
  expect(project.files.has('a.ts')).toBe(false)
  ask.mockResolvedValue(true)
  await files.save('a.ts')
  expect(ask).toHaveBeenLastCalledWith('a.ts is no longer in the project. Save it there again?', 'Save')
  expect(project.files.get('a.ts')).toBe('one\ntwo\n')
  expect(tabOf('a.ts')?.gone).toBe(false)

  project.files.delete('a.ts')
  await files.reloadActive()
  project.files.set('a.ts', 'one\ntwo\n')
  await files.reloadActive()
  expect(tabOf('a.ts')?.gone).toBe(false)
})

test('what others have written can be kept beside unsaved text', async () => {
  start(new CodeProject({ 'a.ts': 'one\ntwo\nthree\nfour\n' }))
  await files.open('a.ts')
  type('TWO', 4, 7)
  type('and more\n', 19)
  project.files.set('a.ts', 'zero\none\n2\nthree\nfour\n')
  choose.mockResolvedValue('Keep both')
  await files.save('a.ts')
  const both = 'zero\none\n2\nTWO\nthree\nfour\nand more\n'
  expect(shown()).toBe(both)
  expect(tabOf('a.ts')).toMatchObject({ dirty: true, changedElsewhere: false })
  ask.mockResolvedValue(false)
  await files.rejectAll()
  expect(shown()).toBe(both)
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe(both)
  expect(choose).toHaveBeenCalledOnce()
})

test('what a plug-in makes of a saved text goes together with what is typed meanwhile', async () => {
  const disk = new CodeProject(
    { 'a.ts': 'import b\nimport a\n\nrun()\n' },
    {
      write({ path, content }) {
        disk.files.set(path, content)
        return { mtime: 0, ranOnSave: 'Sorter', version: content }
      },
    },
  )
  start(disk)
  await files.open('a.ts')
  type('run()\n', 25)
  await files.save('a.ts')
  disk.files.set('a.ts', 'import a\nimport b\n\nrun()\nrun()\n')
  type('again()\n', 31)
  expect(await files.saveAll()).toBe(true)
  expect(disk.files.get('a.ts')).toBe('import a\nimport b\n\nrun()\nrun()\nagain()\n')
})

test('who looks at what they changed has nothing to save, and only a question puts it back', async () => {
  await files.look('a.ts', 'one\n', 'Changes since the last commit')
  expect(tabOf('a.ts')).toMatchObject({ dirty: false, review: 'Changes since the last commit' })
  ask.mockResolvedValue(false)
  await files.rejectAll()
  expect(project.files.get('a.ts')).toBe('one\ntwo\n')
  ask.mockClear()
  await files.close('a.ts')
  expect(ask).not.toHaveBeenCalled()
  expect(tabs.getTabs().tabs).toEqual([])

  await files.look('a.ts', 'one\n', 'Changes since the last commit')
  await files.save('a.ts')
  expect(tabOf('a.ts')?.review).toBeNull()
  expect(bridge.callsOf('code').filter(([operation]) => operation === 'write')).toEqual([])
  expect(bridge.callsOf('code').at(-1)).toEqual([
    'reviewed',
    { path: 'a.ts', version: 'one\ntwo\n', original: 'one\n' },
  ])
})

test('the next page opens what was open, with all that wasn’t saved and what changed meanwhile', async () => {
  const kept = new Map<string, unknown>()
  const answers: Answers = {
    keepDraft: (place, draft) => void (draft === null ? kept.delete(place) : kept.set(place, draft)),
    listDrafts: () => Object.fromEntries(kept),
  }
  bridge.answer(answers)
  const off = new KeptFiles('/home/ada/a', tabs).follow()
  await files.open('a.ts')
  type('mine ')
  await files.review('new.ts', 'new\n', null, LABEL)
  await files.open('b.ts')
  await files.open('a.ts', 2)
  drafts.handOver()
  off()

  const { files: disk } = project
  start(new CodeProject(Object.fromEntries(disk)))
  bridge.answer(answers)
  project.files.set('a.ts', 'one\ntheirs\n')
  const next = new KeptFiles('/home/ada/a', tabs)
  const { restored } = next
  // Whoever is quick gets the unsaved text, too.
  const opened = new OpenFiles({ tabs, ask, choose, notify, onReloaded() {}, restored }).open('a.ts')
  await next.restore()
  await opened
  expect(tabs.getTabs()).toMatchObject({
    active: 'a.ts',
    tabs: [
      { path: 'a.ts', dirty: true, review: null, changedElsewhere: true },
      { path: 'new.ts', dirty: true, review: LABEL, changedElsewhere: false },
      { path: 'b.ts', dirty: false, review: null, changedElsewhere: false },
    ],
  })
  expect(shown()).toBe('mine one\ntwo\n')
  expect(tabs.getPosition()).toEqual({ line: 2, column: 1 })
  // A large project takes long to list, which only the file that shows needs.
  expect(bridge.callsOf('code').filter(([operation]) => operation === 'files')).toHaveLength(1)
  choose.mockResolvedValue('Keep both')
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('one\ntheirs\n')
  expect(shown()).toBe('mine one\ntheirs\n')
})

test('an open file follows its new name, also with unsaved text', async () => {
  await files.open('a.ts')
  type('x')
  project.files.delete('a.ts')
  project.files.set('src/b.py', 'one\ntwo\n')
  tabs.rename('a.ts', 'src/b.py')
  tabs.rename('src', 'lib')
  project.files.set('lib/b.py', 'one\ntwo\n')
  await files.save('lib/b.py')
  expect(tabs.getTabs()).toMatchObject({
    active: 'lib/b.py',
    tabs: [{ path: 'lib/b.py', dirty: false, review: null, changedElsewhere: false }],
  })
  expect(project.files.get('lib/b.py')).toBe('xone\ntwo\n')
  expect(project.files.has('a.ts')).toBe(false)
})

test('what the agent did comes in beside unsaved text, unless both changed the same place', async () => {
  await files.open('a.ts')
  type('mine ')
  const edit = async (after: string) => {
    const before = project.files.get('a.ts') ?? ''
    project.files.set('a.ts', after)
    await files.followEdit({ path: 'a.ts', before, after, version: after })
  }
  await edit('one\n2\n')
  expect(shown()).toBe('mine one\n2\n')
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('mine one\n2\n')
  expect(ask).not.toHaveBeenCalled()

  type('and ')
  await edit('her one\n2\n')
  expect(shown()).toBe('and mine one\n2\n')
  ask.mockResolvedValue(false)
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('her one\n2\n')
})

test('what the agent writes just as the user types or saves is joined without a question', async () => {
  await files.open('a.ts')
  const edit = (before: string, after: string) => {
    project.files.set('a.ts', after)
    return files.followEdit({ path: 'a.ts', before, after, version: after })
  }
  const followed = edit('one\ntwo\n', 'one\n2\n')
  type('mine ')
  await followed
  expect(shown()).toBe('mine one\n2\n')

  // Seen on the disk before it is told.
  project.files.set('a.ts', 'one\n2\nthree\n')
  await files.reloadActive()
  expect(tabOf('a.ts')?.changedElsewhere).toBe(true)
  const saved = files.save('a.ts')
  await edit('one\n2\n', 'one\n2\nthree\n')
  expect(tabOf('a.ts')?.changedElsewhere).toBe(false)
  expect(await saved).toBe(true)
  expect(project.files.get('a.ts')).toBe('mine one\n2\nthree\n')
  expect(choose).not.toHaveBeenCalled()
})

test('a review compares, saves what was accepted, or puts the earlier text back', async () => {
  await files.open('a.ts')
  await files.propose('a.ts', text => text?.replace('two', '2') ?? '', LABEL)
  await files.saveAll()
  expect(tabOf('a.ts')).toMatchObject({ dirty: true, review: LABEL })
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('one\n2\n')
  expect(tabOf('a.ts')).toMatchObject({ dirty: false, review: null })

  await files.review('a.ts', 'one\n2\n', 'one\ntwo\n', LABEL)
  await files.rejectAll()
  expect(project.files.get('a.ts')).toBe('one\ntwo\n')
  expect(shown()).toBe('one\ntwo\n')
  expect(tabOf('a.ts')).toMatchObject({ dirty: false, review: null })
})

test('a review never replaces unsaved changes by itself', async () => {
  await files.open('a.ts')
  type('mine ')
  project.files.set('a.ts', 'theirs\n')
  ask.mockResolvedValue(false)
  await files.review('a.ts', 'theirs\n', 'one\ntwo\n', LABEL)
  expect(shown()).toBe('mine one\ntwo\n')
  expect(tabOf('a.ts')?.review).toBeNull()
  // What it would have shown is still not to be saved over.
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('theirs\n')
})

test('proposals join what the user has typed and not looked through yet, and nobody else’s work is lost', async () => {
  await files.open('a.ts')
  type('mine ')
  project.files.set('a.ts', 'theirs\n')
  await files.propose('a.ts', text => text?.replace('one', '1') ?? '', LABEL)
  await files.propose('a.ts', text => text?.replace('two', '2') ?? '', LABEL)
  expect(shown()).toBe('mine 1\n2\n')
  expect(tabs.active?.review?.original?.toString()).toBe('mine one\ntwo\n')
  expect(ask).not.toHaveBeenCalled()
  ask.mockResolvedValue(false)
  await files.save('a.ts')
  expect(project.files.get('a.ts')).toBe('theirs\n')
})

test('rejecting a file without an earlier version deletes it only after a question, and never empties it', async () => {
  await files.propose('new.ts', () => 'new\n', LABEL)
  await files.rejectAll()
  expect(tabOf('new.ts')).toBeUndefined()
  expect(project.files.has('new.ts')).toBe(false)
  expect(ask).not.toHaveBeenCalled()

  await files.review('b.ts', 'b\n', null, 'Changes since the last commit')
  ask.mockResolvedValue(false)
  await files.rejectAll()
  expect(project.files.get('b.ts')).toBe('b\n')
  ask.mockResolvedValue(true)
  await files.rejectAll()
  expect(project.files.has('b.ts')).toBe(false)
})

test('one question names all unsaved files, and can save them', async () => {
  await files.open('a.ts')
  expect(await files.mayCloseAll()).toBe(true)
  type('x')
  await files.open('b.ts')
  type('x')
  expect(await files.mayCloseAll()).toBe(false)
  expect(choose).toHaveBeenCalledExactlyOnceWith('a.ts and b.ts have unsaved changes. Close them anyway?', [
    'Save',
    'Close',
  ])
  choose.mockResolvedValue('Save')
  bridge.answer(new CodeProject({}, { write: () => Promise.reject(new Error('The disk is full.')) }).answers)
  expect(await files.mayCloseAll()).toBe(false)
  bridge.answer(project.answers)
  expect(await files.mayCloseAll()).toBe(true)
  expect([...project.files.values()]).toEqual(['xone\ntwo\n', 'xb\n'])
})

test('an inline edit finds its code where it has moved to, and refuses code that has changed', async () => {
  await files.open('a.ts')
  const edit = (anchor: number, head: number) => {
    if (tabs.active) tabs.apply(tabs.active, { selection: { anchor, head } })
    const target = startEdit(tabs)
    if (!target) throw new Error('No file is open.')
    return target
  }
  const two = edit(4, 8)
  expect(two).toEqual({ path: 'a.ts', from: 4, text: 'two\n' })
  type('zero\n')
  expect(textAround(tabs, 'a.ts')).toEqual({ before: 'zero\none\n', after: '' })
  expect(finishEdit(tabs, files, two, '2')).toBeNull()
  await vi.waitFor(() => expect(shown()).toBe('zero\none\n2\n'), 10_000)
  expect(tabOf('a.ts')).toMatchObject({ dirty: true, review: 'AI edit (Ctrl+K)' })

  const zero = edit(0, 4)
  const more = edit(0, 8)
  const refusal = 'This code changed while the AI was writing. Select it again to edit it.'
  expect(finishEdit(tabs, files, zero, 'x')).toBe(refusal)
  type('!', 2)
  expect(finishEdit(tabs, files, more, 'x')).toBe(refusal)
})

test('on a blank line, what comes there may begin further left than the cursor', async () => {
  project.files.set('a.py', 'def a():\n    return 1\n    \n')
  await files.open('a.py')
  const { active } = tabs
  if (!active) throw new Error('No file is open.')
  tabs.apply(active, { selection: { anchor: active.state.doc.length - 1 } })
  const target = startEdit(tabs)
  expect(target?.text).toBe('    ')
  expect(target && finishEdit(tabs, files, target, 'def b():\n    return 2')).toBeNull()
  await vi.waitFor(() => expect(shown()).toBe('def a():\n    return 1\ndef b():\n    return 2\n'), 10_000)
})

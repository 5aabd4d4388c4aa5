import { closeSync, mkdtempSync, openSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'
import { resolveProgram } from '../tools/builtin/terminal/resolveProgram.ts'
import { contentToText } from '../tools/resultText.ts'
import { toolContext } from './toolContext.ts'

/** A program for the Node.js of Windows: uses the file tools there, and writes a line for what each answers. */

const root = mkdtempSync(join(tmpdir(), 'Wörk-'))
const files = new FilesProvider()
const ctx = toolContext({ directories: [root] })

const say = (name: string, value: unknown): void => console.log(JSON.stringify([name, value]))

async function use(name: string, tool: string, path: string, more = {}): Promise<void> {
  const { content } = await files.execute(tool, { path, ...more }, ctx)
  say(name, contentToText(content).replaceAll(root, '~'))
}

const note = join(root, 'note.txt')
await use('create', 'files_write', note, { content: 'Grüße', mode: 'create' })
await use('other spelling', 'files_read', note.replaceAll('\\', '/').replace('note', 'NOTE'))
await use('stream', 'files_read', `${note}::$DATA`)
await use('device', 'files_write', join(root, 'con.txt'), { content: '' })
await use('outside', 'files_read', join(root, '..', 'x'))

writeFileSync(join(root, 'log'), '\uFEFFeins', 'utf16le')
await use('append', 'files_write', join(root, 'log'), { content: 'zwei ü', mode: 'append' })
say('log', readFileSync(join(root, 'log'), 'utf16le'))

// Virus scanners do so with every new file.
const held = openSync(note, 'r')
setTimeout(() => closeSync(held), 500)
await use('held', 'files_write', note, { content: 'Hallo', mode: 'overwrite' })
say('program', await resolveProgram('CMD.exe'))

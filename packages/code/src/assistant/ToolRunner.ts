import { relative } from 'node:path'
import type { AgreedPrograms } from '@velmora/git'
import {
  defaultRedactor,
  isWindows,
  messageOf,
  numberIn,
  plainText,
  realpathEffective,
  textIn,
} from '@velmora/ground'
import type { JsonRecord } from '@velmora/ground/json'
import { isInstalled } from '@velmora/programs'
import type { SaveHook } from '../files/SavedFile.ts'
import type { TextSaved, TextTurn } from '../files/TextTurn.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { CodeToolCall, ToolTurn } from '../models/conversation.ts'
import { hiddenSecrets, type NumberedLine } from '../models/HiddenSecrets.ts'
import { plain } from '../run/plain.ts'
import type { Runner } from '../run/Runner.ts'
import { withPython } from '../run/withPython.ts'
import { type CodeToolStep, failuresIn, leavesOut, type SearchMatch } from '../types/index.ts'
import { changedFiles, tellChanged } from './changedFiles.ts'
import { beginningOf, clip3, TOOL_OUTPUT } from './clip.ts'
import { editText } from './editText.ts'
import { followCommand } from './followCommand.ts'
import type { KnownFiles } from './KnownFiles.ts'
import type { OpenRequest } from './OpenRequests.ts'
import type { StagedBefore } from './StagedBefore.ts'
import { STOPPED } from './Talk.ts'

const COMMAND_MS = 300_000
const MAX_FILE_TEXT = 24_000
const MAX_MATCHES = 200
const MAX_PROBLEM = 300

interface Collaborators {
  readonly request: OpenRequest
  /** The project in which the request began, whichever is open now. */
  readonly workspace: Workspace
  readonly runner: Pick<Runner, 'collect'>
  /** What the user agreed to run in the project doesn't hold for what the agent writes there. */
  readonly writes: AgreedPrograms['writes']
  readonly known: KnownFiles
  readonly staged: Pick<StagedBefore, 'note'>
  /** Hears of each plug-in that works on a file that the agent has changed. */
  readonly formats: (hook: SaveHook) => void
  /** Commands run without asking. */
  readonly autoRun: boolean
  /** How many characters of a file the model can take in at once. */
  readonly longest: number
}

type Tell = (step: Omit<CodeToolStep, 'id' | 'name' | 'output'> & { readonly output?: string }) => void
type Tool = (args: JsonRecord, tell: Tell, id: string) => Promise<string>

/**
 * Runs the agent's tools within one request. Each tells the user what it does and gives what the model reads.
 * No permission rule, grant or budget reaches them: those hold tasks. Files are read and changed only in the project's
 * folder, and the user is asked before each command, unless the request lets all of them run.
 */
export class ToolRunner {
  readonly #with: Collaborators
  readonly #tools: Readonly<Record<string, Tool>> = {
    list_files: (args, tell) => this.#list(textIn(args, 'dir'), tell),
    read_file: (args, tell) => this.#read(args, tell),
    search: (args, tell) => this.#search(textIn(args, 'query'), args.regex === true, tell),
    edit_file: (args, tell) => this.#edit(args, tell),
    write_file: (args, tell) => this.#write(args, tell),
    run_command: (args, tell, id) => this.#command(textIn(args, 'command').trim(), tell, id),
  }

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** A failure is for the model to deal with. One of a call that was cut off never runs. */
  async run(call: CodeToolCall, isCut: boolean): Promise<ToolTurn> {
    const { id, name, args } = call
    const { workspace, known } = this.#with
    const result = await this.#try(call, isCut)
    const path = this.#pathIn(args)
    const unsaved = known.paths.filter(each => known.at(each)?.version === undefined)
    // The user goes on working beside the agent, and may undo what it did.
    const changed = await changedFiles(workspace, known, [path, ...unsaved])
    const content = [result, ...tellChanged(changed)].join('\n\n')
    return { role: 'tool', callId: id, name, content, ...(known.isWhole(path) && { shows: path }) }
  }

  async #try({ id, name, args }: CodeToolCall, isCut: boolean): Promise<string> {
    let about: Pick<CodeToolStep, 'title' | 'path'> = {
      title: `${name.replace('_', ' ')} ${textIn(args, 'path')}`.trim(),
    }
    const tell: Tell = step => {
      about = { title: step.title, ...(step.path !== undefined && { path: step.path }) }
      this.#with.request.tell({ t: 'tool', tool: { id, name, output: null, ...step } })
    }
    try {
      if (isCut) throw new Error('The call was too long and was cut off. Make the change in smaller steps.')
      const tool = Object.hasOwn(this.#tools, name) ? this.#tools[name] : undefined
      if (!tool) throw new Error(`There is no tool called ${name}.`)
      return await tool(args, tell, id)
    } catch (error) {
      const message = messageOf(error)
      tell({ ...about, state: 'failed', output: message.slice(0, MAX_PROBLEM) })
      return `Error: ${message}`
    }
  }

  async #list(dir: string, tell: Tell): Promise<string> {
    const title = `List ${dir || 'the project'}`
    tell({ title, state: 'running' })
    const entries = await this.#with.workspace.list(dir)
    tell({ title, state: 'done', output: `${entries.length} items` })
    return entries.map(({ path, kind }) => (kind === 'dir' ? `${path}/` : path)).join('\n') || '(empty)'
  }

  async #read(args: JsonRecord, tell: Tell): Promise<string> {
    const path = this.#begin('Read', args, tell)
    const file = await this.#with.workspace.read(path).catch(() => undefined)
    const text = file?.content ?? null
    if (!file || text === null) throw new Error(`${path} could not be read (missing, binary or too large).`)
    // Before a part is taken: what belongs to a secret may only show at the beginning of a line, or of a key.
    const all = hiddenSecrets.hiddenLines(text)
    const first = Math.max(1, Math.floor(numberIn(args, 'start_line') ?? 1))
    const last = Math.max(0, Math.floor(numberIn(args, 'end_line') ?? Number.POSITIVE_INFINITY))
    const lines = all.filter(({ number }) => number >= first && number <= last)
    const numbered = lines.map(withNumber)
    const fitting = this.#fitting(numbered)
    tell({ title: `Read ${path}`, path, state: 'done', output: `${fitting.length || lines.length} lines` })
    this.#with.known.read(path, file.version, fitting.length === all.length ? text : undefined)
    const next = lines[fitting.length]
    if (!next) return numbered.join('\n') || `The file ends at line ${all.length}.`
    // A line can be longer than all that fits.
    if (fitting.length === 0) return clip3(numbered.join('\n'), this.#with.longest)
    return `${fitting.join('\n')}\n… (${numbered.length - fitting.length} more lines; read on with start_line ${next.number})`
  }

  /** Those that the model can read at once. */
  #fitting(lines: readonly string[]): readonly string[] {
    return beginningOf(lines, Math.min(MAX_FILE_TEXT, this.#with.longest))
  }

  async #search(query: string, regex: boolean, tell: Tell): Promise<string> {
    const title = `Search “${query}”`
    tell({ title, state: 'running' })
    const { matches, truncated } = await this.#with.workspace.search(query, { regex })
    tell({ title, state: 'done', output: `${matches.length} matches` })
    // Some secrets are only known at the beginning of a line.
    const lineOf = ({ path, line, text }: SearchMatch) =>
      `${path}:${line}: ${hiddenSecrets.hide(text).trim()}`
    const shown = beginningOf(matches.slice(0, MAX_MATCHES).map(lineOf), TOOL_OUTPUT)
    const left = matches.length - shown.length
    const more =
      left > 0 ? `\n… (${truncated ? 'at least ' : ''}${left} more matches; search for less to see them)` : ''
    const nothing = truncated ? 'No matches in the files searched; the project has more.' : 'No matches.'
    return (shown.join('\n') || nothing) + more
  }

  async #edit(args: JsonRecord, tell: Tell): Promise<string> {
    const path = this.#begin('Edit', args, tell)
    const newText = hiddenSecrets.reveal(requiredText(args, 'new_text'))
    const oldText = hiddenSecrets.reveal(textIn(args, 'old_text'))
    const { before, after, replaced, version } = await this.#change(path, ({ text, write }) => {
      if (text === null)
        throw new Error(`${path} does not exist or is not text. Use write_file to create it.`)
      return write(editText(path, text, oldText, newText))
    })
    this.#with.known.changed(path, replaced, version, after)
    const change = lineFeeds(after) - lineFeeds(before ?? '')
    const output = change === 0 ? 'changed' : `${change > 0 ? '+' : ''}${change} lines`
    tell({ title: `Edit ${path}`, path, state: 'done', output })
    return `Edited ${path}.`
  }

  async #write(args: JsonRecord, tell: Tell): Promise<string> {
    const path = this.#begin('Write', args, tell)
    const content = hiddenSecrets.reveal(requiredText(args, 'content'))
    const { known } = this.#with
    const { before, after, version } = await this.#change(path, ({ text, version, holds, write }) => {
      if (text === null && version !== null)
        throw new Error(`${path} exists but is not text (or is too large), so it was not replaced.`)
      if (text) this.#refuseUnread(path, text, content, holds)
      return write(content)
    })
    known.read(path, version, after)
    const title = `${before === null ? 'Create' : 'Rewrite'} ${path}`
    tell({ title, path, state: 'done', output: `${lineFeeds(content) + 1} lines` })
    return `${before === null ? 'Created' : 'Wrote'} ${path}.`
  }

  /** The model may only replace what it knows. */
  #refuseUnread(path: string, text: string, content: string, holds: TextTurn['holds']): void {
    const known = this.#with.known.at(path)
    const refuse = (why: string) => {
      const lines = hiddenSecrets.hiddenLines(text).map(withNumber)
      const orRead = this.#fitting(lines).length === lines.length ? ', or read all of it first' : ''
      throw new Error(`${why}, so ${path} was not replaced. Change it with edit_file${orRead}.`)
    }
    if (!known) refuse('You have not read what the file holds')
    else if (!known.version || !holds(known.version)) refuse('The file has changed since you read it')
    else if (known.text === undefined) refuse('You know only a part of the file')
    else if (leavesOut(content, text)) refuse('This leaves out parts of the file')
  }

  async #change(path: string, step: (turn: TextTurn) => Promise<TextSaved>): Promise<TextSaved> {
    const { workspace, request, formats, writes } = this.#with
    const file = workspace.resolve(path)
    const place = (await realpathEffective(file)) ?? file
    if (isInstalled(relative(workspace.root, place))) throw new Error(ONLY_BY_COMMAND)
    const saved = await workspace.change(path, turn => {
      const write: TextTurn['write'] = text => {
        writes.add(place, turn.text)
        return turn.write(text)
      }
      return step({ ...turn, write })
    })
    const { before, after, replaced, version, hook } = saved
    request.tell({ t: 'edit', path, before, after, replaced, version })
    if (hook) formats(hook)
    return saved
  }

  async #command(command: string, tell: Tell, id: string): Promise<string> {
    const { workspace, request, runner, known, staged, autoRun } = this.#with
    // Signs that nobody sees, or that turn others round, would hide a part of it.
    const title = `Run ${plainText(command)}`
    tell({ title, state: 'running' })
    if (command === '') throw new Error('No command given.')
    if (hiddenSecrets.reveal(command) !== command) throw new Error(HIDDEN)
    if (isWindows() && /[\r\n]/.test(command))
      throw new Error('On Windows a command must be one line; join steps with &&.')
    if (!autoRun) {
      tell({ title, state: 'needs_approval' })
      if (!(await request.approval(id))) {
        tell({ title, state: 'denied', output: 'You said no.' })
        if (request.signal.aborted) return STOPPED
        return 'The user declined to run this command. Do not run it again; continue another way or explain what they can run themselves.'
      }
    }
    tell({ title, state: 'running' })
    await staged.note(request.id, workspace)
    this.#with.writes.addFolder(workspace.root)
    const changes = await followCommand(workspace)
    const { code, output, timedOut } = await runner.collect(
      await withPython(command),
      workspace.root,
      COMMAND_MS,
      request.signal,
      `Agent: ${command}`,
    )
    for (const change of await changes()) {
      known.read(change.path, change.version)
      request.tell({ t: 'edit', ...change })
    }
    const end = timedOut ? 'stopped after 5 minutes' : `exit ${code ?? '?'}`
    tell({ title, state: code === 0 ? 'done' : 'failed', output: end })
    const stopped = request.signal.aborted ? ' (stopped by the user)' : ''
    const note = timedOut ? ' (stopped after 5 minutes)' : stopped
    const printed = defaultRedactor.redact(plain(output), 'model')
    const shown = code === 0 ? clip3(printed) : failuresIn(printed, TOOL_OUTPUT)
    return `Exit code: ${code ?? 'none'}${note}\n${shown}`
  }

  /** Gives the file's path as the editor has it. The step is told first, also when that path is refused. */
  #begin(verb: string, args: JsonRecord, tell: Tell): string {
    const path = this.#pathIn(args)
    tell({ title: `${verb} ${path}`, path, state: 'running' })
    this.#with.workspace.resolve(path)
    return path
  }

  #pathIn(args: JsonRecord): string {
    const { workspace } = this.#with
    const path = textIn(args, 'path')
    try {
      return workspace.rel(workspace.resolve(path))
    } catch {
      return path
    }
  }
}

const ONLY_BY_COMMAND =
  'Installed packages are changed only by a command, which the user allows. Nothing was changed.'

/** The shell would write the mark itself, and read a secret as a part of the command. */
const HIDDEN =
  'The command holds the mark of a secret that is hidden from you, and would write that mark. Nothing was run. Write it with edit_file or write_file, which put the secret back, or let the command take it from its file.'

/** A call that lacks it was cut off or misunderstood; an empty text would delete what is there. */
function requiredText(args: JsonRecord, name: string): string {
  const text = args[name]
  if (typeof text !== 'string') throw new Error(`"${name}" is missing. Nothing was changed.`)
  return text
}

function withNumber({ number, text }: NumberedLine): string {
  return `${String(number).padStart(4)}|${text}`
}

function lineFeeds(text: string): number {
  return text.split('\n').length - 1
}

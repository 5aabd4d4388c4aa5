import { dirname, join } from 'node:path'
import type { AgreedPrograms } from '@velmora/git'
import { type Logger, within } from '@velmora/ground'
import { oneOf } from '@velmora/ground/validate'
import type { AnthropicTarget } from '@velmora/inference'
import { Assistant } from './assistant/Assistant.ts'
import { assistantOperations } from './assistant/assistantOperations.ts'
import { Completion } from './assistant/Completion.ts'
import { OpenRequests } from './assistant/OpenRequests.ts'
import { fileOperations } from './files/fileOperations.ts'
import { SavedFiles } from './files/SavedFiles.ts'
import { CodeModels, type LocalModels } from './models/CodeModels.ts'
import type { Answers } from './operations.ts'
import { Plugins } from './plugins/Plugins.ts'
import { PythonTools } from './plugins/PythonTools.ts'
import { pluginOperations } from './plugins/pluginOperations.ts'
import { OpenProject } from './project/OpenProject.ts'
import { projectOperations } from './project/projectOperations.ts'
import { AskProgram } from './run/AskProgram.ts'
import { Runner } from './run/Runner.ts'
import { runOperations } from './run/runOperations.ts'
import { SavedSettings } from './SavedSettings.ts'
import type { CodeAiEvent, CodeOperation, RunEvent } from './types/index.ts'

const SETTLE_MS = 3_000

export interface CodeServiceDeps {
  /** Where the code workspace keeps its settings. */
  readonly file: string
  /** New projects are made here. */
  readonly projectsDir: string
  readonly ai: LocalModels
  /** What the user agreed to that git runs in a project. */
  readonly agreed: AgreedPrograms
  /** Asked at every use, so that a key counts as soon as it is stored. */
  readonly anthropicKey: () => string | undefined
  /** Hears what each answer on that key used. */
  readonly spent: AnthropicTarget['spent']
  /** False while the user has stopped all automation. */
  readonly mayAct: () => boolean
  /** Lets the user choose a folder; gives nothing when they choose none. */
  readonly pickFolder: (title: string) => Promise<string | null>
  /** Shows an item in the system's file manager. */
  readonly reveal: (path: string) => Promise<void>
  readonly aiEvent: (event: CodeAiEvent) => void
  readonly runEvent: (event: RunEvent) => void
  readonly log: Pick<Logger, 'info'>
}

/**
 * The code workspace: an open project with its files, commands, plug-ins and an assistant.
 *
 * Where to read on: the `…Operations` of each area answer what the page asks for. `Workspace` has the project's files,
 * `Runner` its commands, and `Assistant` leads to the `agent` that works with both.
 */
export class CodeService {
  readonly #runner: Runner
  readonly #saved: SavedFiles
  readonly #assistant: Assistant
  /** By their names, in the order in which a refusal lists them. */
  readonly #answers: ReadonlyMap<string, (input: unknown) => unknown>
  readonly #ready: Promise<void>

  constructor(options: CodeServiceDeps) {
    const { file, projectsDir, ai, agreed, mayAct, aiEvent, runEvent, log } = options
    const settings = new SavedSettings(file, log)
    const runner = new Runner(runEvent, new AskProgram(join(dirname(file), 'ask')))
    const tools = new PythonTools(join(dirname(file), 'empty'))
    const plugins = new Plugins({ settings, runner, tools, project: () => project.workspace })
    const saved = new SavedFiles((project, path) => plugins.runOnSave(project, path))
    const project = new OpenProject(settings, projectsDir, saved)
    const models = new CodeModels(options)
    const requests = new OpenRequests(aiEvent)
    const assistant = new Assistant({ requests, models, plugins, runner, mayAct, writes: agreed.writes })
    const completion = new Completion(ai, settings)
    const need = () => project.need()
    const workspace = () => project.workspace

    this.#runner = runner
    this.#saved = saved
    this.#assistant = assistant
    const answers: Answers<CodeOperation> = {
      ...projectOperations({ ...options, project, runner }),
      ...fileOperations({ ...options, need, plugins }),
      ...runOperations({ ...options, need, runner }),
      ...assistantOperations({ workspace, models, assistant, requests, completion }),
      ...pluginOperations({ ...options, need, plugins }),
    }
    this.#answers = new Map(Object.entries(answers))
    this.#ready = settings.load().then(() => project.restore())
  }

  /** Does what the page asks for. Nothing that comes in is trusted. */
  async handle(operation: unknown, input: unknown): Promise<unknown> {
    const name = oneOf(operation, 'The Code action', [...this.#answers.keys()])
    await this.#ready
    return this.#answers.get(name)?.(input)
  }

  /** Ends what the assistant does, with the commands that it started. The user's own go on. */
  stopAssistant(): void {
    this.#assistant.stop()
  }

  async shutdown(): Promise<void> {
    this.#assistant.stop()
    // A formatter that ended with the others, just as it wrote, would leave a part of the file.
    await within(this.#saved.settle(), SETTLE_MS)
    await this.#runner.killAll()
  }
}

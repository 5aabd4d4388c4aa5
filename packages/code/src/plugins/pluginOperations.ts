import type { AgreedPrograms } from '@velmora/git'
import { bool, record2, str } from '@velmora/ground/validate'
import type { Workspace } from '../files/Workspace.ts'
import { relPath } from '../inputs.ts'
import type { Answers } from '../operations.ts'
import { gitInProject } from '../project/gitInProject.ts'
import type { Plugins } from './Plugins.ts'

/** A command of plain words, which needs no shell. */
const GIT_LINE = /^git ([\w -]+)$/

interface Collaborators {
  /** The open project, or a refusal. */
  readonly need: () => Workspace
  readonly plugins: Plugins
  /** What the user agreed to that git runs in a project. */
  readonly agreed: AgreedPrograms
  /** Gives nothing when the user picks none. */
  readonly pickFolder: (title: string) => Promise<string | null>
}

export function pluginOperations({
  need,
  plugins,
  agreed,
  pickFolder,
}: Collaborators): Answers<'plugins' | 'setPlugin' | 'addPlugin' | 'pluginCommand'> {
  return {
    plugins: () => plugins.list(),
    async setPlugin(input) {
      const fields = record2(input, 'The plugin', ['id', 'enabled', 'read'])
      const id = str(fields.id, 'The plugin', { max: 60, pattern: /^[a-z0-9-]+$/ })
      const enabled = bool(fields.enabled, 'On or off')
      return (await plugins.setEnabled(id, enabled, readIn(fields))) ?? plugins.list()
    },
    async addPlugin() {
      const folder = await pickFolder('Choose a plugin folder (with velmora-plugin.json)')
      if (folder) await plugins.add(folder)
      return plugins.list()
    },
    async pluginCommand(input) {
      const fields = record2(input, 'The command', ['pluginId', 'commandId', 'path', 'read'])
      const workspace = need()
      const path =
        fields.path === undefined ? undefined : workspace.rel(workspace.resolve(relPath(fields.path)))
      const [plugin, command] = await plugins.find(String(fields.pluginId), String(fields.commandId), path)
      const read = readIn(fields)
      const args = GIT_LINE.exec(command.command)?.[1]?.split(' ')
      const git = args && (await gitInProject(workspace.root, args, agreed, read))
      if (git && 'programs' in git) return git
      const start = { program: await git?.toRun(), mayAsk: true }
      const { runId } = await plugins.run(plugin, command, workspace, path, start)
      return { runId }
    },
  }
}

/** The digest of the question that the user agreed to. */
function readIn({ read }: { readonly read?: unknown }): string | undefined {
  return read === undefined ? undefined : str(read, 'The question', { max: 64 })
}

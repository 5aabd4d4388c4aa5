import { bool, record2, str } from '@velmora/ground/validate'
import type { Workspace } from '../files/Workspace.ts'
import { relPath } from '../inputs.ts'
import type { Answers } from '../operations.ts'
import type { Plugins } from './Plugins.ts'

interface Collaborators {
  /** The open project, or a refusal. */
  readonly need: () => Workspace
  readonly plugins: Plugins
  /** Gives nothing when the user picks none. */
  readonly pickFolder: (title: string) => Promise<string | null>
}

export function pluginOperations({
  need,
  plugins,
  pickFolder,
}: Collaborators): Answers<'plugins' | 'setPlugin' | 'addPlugin' | 'pluginCommand'> {
  return {
    plugins: () => plugins.list(),
    async setPlugin(input) {
      const fields = record2(input, 'The plugin', ['id', 'enabled'])
      const id = str(fields.id, 'The plugin', { max: 60, pattern: /^[a-z0-9-]+$/ })
      await plugins.setEnabled(id, bool(fields.enabled, 'On or off'))
      return plugins.list()
    },
    async addPlugin() {
      const folder = await pickFolder('Choose a plugin folder (with velmora-plugin.json)')
      if (folder) await plugins.add(folder)
      return plugins.list()
    },
    async pluginCommand(input) {
      const fields = record2(input, 'The command', ['pluginId', 'commandId', 'path'])
      const workspace = need()
      const [plugin, command] = await plugins.find(String(fields.pluginId), String(fields.commandId))
      const path =
        fields.path === undefined ? undefined : workspace.rel(workspace.resolve(relPath(fields.path)))
      const { runId } = await plugins.run(plugin, command, workspace, path)
      return { runId }
    },
  }
}

import type { WorkbenchApi } from '../WorkbenchApi.ts'

/** Runs a plug-in's command on the open file. The terminal opens the run's tab by itself. */
export async function runPluginCommand(
  pluginId: string,
  commandId: string,
  api: WorkbenchApi,
): Promise<void> {
  const path = api.activePath()
  await velmora.code('pluginCommand', { pluginId, commandId, ...(path && { path }) })
  api.showTerminal()
}

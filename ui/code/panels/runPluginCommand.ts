import type { WorkbenchApi } from '../WorkbenchApi.ts'

/** Runs a plug-in's command on the open file as the user sees it, and shows how it goes. */
export async function runPluginCommand(
  pluginId: string,
  commandId: string,
  api: WorkbenchApi,
): Promise<void> {
  if (!(await api.saveAll())) return
  const path = api.activePath()
  const { runId } = await velmora.code('pluginCommand', { pluginId, commandId, ...(path && { path }) })
  api.showTerminal(runId)
}

import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { askForTrust } from './askForTrust.ts'

/** Runs a plug-in's command on the open file as the user sees it, and shows how it goes. */
export async function runPluginCommand(
  pluginId: string,
  commandId: string,
  api: WorkbenchApi,
): Promise<void> {
  if (!(await api.saveAll())) return
  const path = api.activePath()
  const command = { pluginId, commandId, ...(path && { path }) }
  const run = (read?: string) => velmora.code('pluginCommand', { ...command, ...(read && { read }) })
  const started = await askForTrust(run, 'Run', api)
  if (started) api.showTerminal(started.runId)
}

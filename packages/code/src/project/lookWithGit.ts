import { LIST_GIT_SETTINGS, settingsToLook } from '@velmora/ground'
import { type GitResult, git } from './runGit.ts'

/** Runs git for a look that nobody asked for, as when a project is opened. No program that the project names runs. */
export async function lookWithGit(folder: string, args: readonly string[], input = ''): Promise<GitResult> {
  const listed = await git(folder, LIST_GIT_SETTINGS)
  if (!listed.ok) return listed
  return git(folder, args, { settings: settingsToLook(listed.out), mayAskServers: false, input })
}

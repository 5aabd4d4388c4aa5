import { systemPath } from '@velmora/ground'
import { environmentToLook, SWITCHED_OFF, withSettings } from './environment.ts'
import { type GitResult, runGit } from './runGit.ts'
import type { Git } from './settings.ts'

/**
 * All that Velmora asks git about a repository of which it knows nothing yet, so that only a look without its settings would
 * come too early. Git needs none of its lists for that, and nobody can add an option.
 */
const QUESTIONS = {
  'which repository': ['rev-parse', '--git-dir', '--git-common-dir'],
  'which settings': ['config', '--list', '--show-scope', '-z'],
  /** Of a text that git reads apart from any repository, so that none of them counts. */
  'settings in text': ['config', '--file', '-', '--no-includes', '--list', '-z'],
} as const

interface About {
  readonly folder: string
  /** The repository's own folder, where git isn't to look for one. */
  readonly own?: string | undefined
  readonly text?: string
  readonly signal?: AbortSignal | undefined
}

export async function askGit(
  question: keyof typeof QUESTIONS,
  git: Git,
  { folder, own, text, signal }: About,
): Promise<GitResult> {
  const env = {
    ...withSettings(environmentToLook(git.env), SWITCHED_OFF),
    LC_ALL: 'C',
    ...(question !== 'which repository' && { GIT_DIR: own ?? nowhere() }),
  }
  return runGit({ file: git.file, args: QUESTIONS[question], cwd: folder, env }, { input: text, signal })
}

/** Nothing can be in a program. */
function nowhere(): string {
  return systemPath().join(process.execPath, 'none')
}

import type { Lead } from '@velmora/programs'
import type { GitSetting } from './settings.ts'

/** What a setting has git run. `top` is the folder of the project, where git runs it. */
export function commandOf({ name, value }: GitSetting, top: string): Lead {
  // With a mark in front an alias is any command, else another name for one of git.
  const text = name.startsWith('alias.') && !value.startsWith('!') ? `git ${value}` : value.replace(/^!/, '')
  if (!isFilter(name)) return commandIn(text, top)
  // Git puts the names of files in place of such signs.
  return { ...commandIn(text.replace(/'%\w'|%\w/g, '"$@"'), top), isGivenFiles: true }
}

export function commandIn(text: string, top: string): Lead {
  return { path: top, kind: 'shell', text, top }
}

/** Whether git gives the project's files to the command that a setting names, by their names or as its input. */
export function isFilter(name: string): boolean {
  return /^(?:filter\..*\.(?:clean|process|smudge)|merge\..*\.driver)$/s.test(name)
}

import { type GitLine, isLook } from './gitLine.ts'

/** Whether a command is known to talk to nobody, except to ask a server for versions that are missing here. */
export function staysHere(line: GitLine): boolean {
  const { command, rest } = line
  if (isLook(line) || STAYS_HERE.has(command)) return true
  const [first = ''] = rest
  switch (command) {
    case 'archive':
      return !rest.some(arg => arg.startsWith('--r'))
    case 'lfs':
      return /^(?:env|install|ls-files|status|track|untrack)$/.test(first)
    case 'remote':
      return (
        /^(?:|-v|get-url|remove|rename|rm|set-branches|set-url)$/.test(first) ||
        (first === 'add' && !rest.some(arg => /^-\w*f|^--f/.test(arg)))
      )
    default:
      return false
  }
}

const STAYS_HERE = new Set(
  `add am apply bisect blame branch bundle cat-file check-attr check-ignore checkout cherry cherry-pick clean commit config
  count-objects describe diff for-each-ref format-patch fsck gc grep hash-object help init log ls-files ls-tree merge
  merge-base mv name-rev notes prune range-diff rebase reflog repack reset restore rev-list rev-parse revert rm shortlog
  show show-ref sparse-checkout stash status switch symbolic-ref tag update-index update-ref whatchanged
  worktree`.split(/\s+/),
)

/** Whether a command could bring something to others. Of one that nobody here knows, nobody can tell. */
export function mayReachOthers(line: GitLine): boolean {
  return line.command !== '' && !staysHere(line) && !ONLY_GETS.has(line.command)
}

const ONLY_GETS = new Set('archive clone fetch ls-remote pull remote submodule'.split(' '))

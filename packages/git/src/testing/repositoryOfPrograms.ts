import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'

/** All that git takes for a program, or that leads to one. */
const SETTINGS = `core.fsmonitor core.pager core.editor core.sshCommand core.gitProxy core.askPass core.alternateRefsCommand
  sequence.editor interactive.diffFilter diff.external diff.x.command diff.x.textconv filter.x.clean
  filter.x.smudge filter.x.process merge.x.driver merge.tool mergetool.x.cmd diff.tool difftool.x.cmd gpg.program
  gpg.ssh.program gpg.x509.program gpg.ssh.defaultKeyCommand credential.helper trailer.x.command trailer.x.cmd
  uploadpack.packObjectsHook remote.origin.uploadpack remote.origin.receivepack remote.origin.vcs alias.status alias.log
  pager.status pager.log pager.diff pager.show pager.config pager.remote pager.stash pager.branch pager.tag tar.x.command
  submodule.inside.update web.browser browser.x.cmd man.viewer man.x.cmd instaweb.httpd sendemail.sendmailCmd
  gc.recentObjectsHook lfs.customtransfer.x.path lfs.extension.x.clean`

const HOOKS = `applypatch-msg commit-msg fsmonitor-watchman post-applypatch post-checkout post-commit post-index-change
  post-merge post-rewrite pre-applypatch pre-auto-gc pre-commit pre-merge-commit pre-push pre-rebase prepare-commit-msg
  push-to-checkout reference-transaction sendemail-validate`

/** These have git look for something to run. */
const SWITCHES = {
  'diff.submodule': 'diff',
  'log.showSignature': 'true',
  'remote.origin.promisor': 'true',
  'remote.origin.url': 'ssh://git@127.0.0.1:1/me',
  'status.submoduleSummary': 'true',
  'submodule.inside.url': 'ssh://git@127.0.0.1:1/me',
  'submodule.recurse': 'true',
}

/**
 * A repository in which every setting, hook and attribute names a program, with another one like it inside. `hasRun` tells
 * whether any of them ran.
 */
export function repositoryOfPrograms() {
  const top = temporaryFolder()
  const trace = join(top, 'ran')
  const bait = join(top, 'bait')
  writeFileSync(bait, `#!/bin/sh\n: >"${trace}"\n`, { mode: 0o755 })
  const root = join(top, 'project')
  const folders = [join(root, 'inside'), root]
  for (const folder of folders) fill(folder)
  for (const folder of folders) arm(folder, bait)
  return { root, hasRun: () => existsSync(trace) }
}

/** Makes a project with two commits and a changed file. */
function fill(folder: string): void {
  const own = { GIT_CONFIG_GLOBAL: '/dev/null', GIT_CONFIG_NOSYSTEM: '1' }
  const user = [
    '-c',
    'user.name=Ana',
    '-c',
    'user.email=ana@example.com',
    '-c',
    'advice.addEmbeddedRepo=false',
  ]
  const git = (...args: string[]) =>
    execFileSync('git', [...user, ...args], { cwd: folder, env: { ...process.env, ...own }, stdio: 'pipe' })
  mkdirSync(folder, { recursive: true })
  git('init', '-q', '-b', 'main')
  writeFileSync(join(folder, '.gitattributes'), '* filter=x diff=x merge=x\n')
  for (const text of ['one', 'two', 'three']) {
    writeFileSync(join(folder, 'a.txt'), `${text}\n`)
    if (text === 'three') continue
    git('add', '.')
    git('commit', '-qm', text)
  }
}

function arm(folder: string, bait: string): void {
  const hooks = join(folder, '.git/hooks')
  const hook = `#!/bin/sh\nexec "${bait}"\n`
  for (const name of HOOKS.split(/\s+/)) writeFileSync(join(hooks, name), hook, { mode: 0o755 })
  const values = SETTINGS.split(/\s+/).map(
    name => [name, name.startsWith('alias.') ? `!${bait}` : bait] as const,
  )
  for (const [name, value] of [...values, ...Object.entries(SWITCHES)])
    execFileSync('git', ['config', '--file', join(folder, '.git/config'), name, value])
}

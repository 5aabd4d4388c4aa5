import type { GitSetting } from './settings.ts'

/** `remote`, `tree` and `hooks` stand for what belongs to the repository itself, `file` for one of the project. */
type Kind = RegExp | 'remote' | 'tree' | 'hooks' | 'file'

const FLAG = /^(?:true|false)$/
const WORD = /^[A-Za-z0-9][\w-]*$/
const REFSPEC = /^\+?(?:refs\/[^:]*|HEAD):refs\/(?:remotes|tags|notes)\/[^:]*$/
/** Of a server, by a way that runs no program of its own. */
export const ADDRESS =
  /^(?:(?:https?|ssh|git):\/\/(?:[^\s/@-][^\s/@]*@)?[A-Za-z0-9[][^\s/]*\/\S*|[A-Za-z0-9_][\w.-]*@[A-Za-z0-9][\w.-]*:[^:\s]\S*)$/

/**
 * What a repository may set without anybody being asked: it has git run no program, work on no other files and talk to
 * nobody else. `*` stands for anything, and letter case doesn't count. Whatever isn't here asks, so a setting belongs
 * here only if its manual and a trial agree.
 */
const HARMLESS = `
  add.ignoreerrors add.interactive.usebuiltin advice.* am.keepcr am.messageid am.threeway
  apply.ignorewhitespace apply.whitespace author.email author.name blame.blankboundary blame.coloring
  blame.date blame.markignoredlines blame.markunblamablelines blame.showemail blame.showroot
  branch.*.description branch.*.gh-merge-base branch.*.github-pr-base-branch
  branch.*.github-pr-owner-number branch.*.gk-associated-issues branch.*.gk-last-accessed
  branch.*.gk-merge-base branch.*.gk-merge-target branch.*.gk-merge-target-user branch.*.merge
  branch.*.rebase branch.*.vscode-merge-base branch.autosetupmerge branch.autosetuprebase branch.sort
  checkout.guess checkout.thresholdforparallelism checkout.workers color.* column.* commit.cleanup
  commit.gpgsign commit.status commit.verbose commitgraph.changedpaths commitgraph.changedpathsversion
  commitgraph.generationversion commitgraph.maxnewfilters commitgraph.readchangedpaths committer.email
  committer.name core.abbrev core.autocrlf core.bare core.bigfilethreshold core.checkroundtripencoding
  core.checkstat core.commentchar core.commentstring core.commitgraph core.compression
  core.deltabasecachelimit core.eol core.filemode core.filesreflocktimeout core.fscache core.fsync
  core.fsyncmethod core.fsyncobjectfiles core.hidedotfiles core.ignorecase core.logallrefupdates
  core.longpaths core.loosecompression core.multipackindex core.packedgitlimit core.packedgitwindowsize
  core.packedrefstimeout core.precomposeunicode core.preloadindex core.quotepath
  core.repositoryformatversion core.safecrlf core.sparsecheckout core.sparsecheckoutcone core.splitindex
  core.symlinks core.trustctime core.untrackedcache core.usereplacerefs core.warnambiguousrefs
  core.whitespace credential.*.usehttppath credential.*.username credential.usehttppath
  credential.username credential.validate diff.*.binary diff.*.wordregex diff.*.xfuncname diff.algorithm
  diff.autorefreshindex diff.colormoved diff.colormovedws diff.context diff.dirstat diff.dstprefix
  diff.ignoresubmodules diff.indentheuristic diff.interhunkcontext diff.mnemonicprefix diff.noprefix
  diff.relative diff.renamelimit diff.renames diff.srcprefix diff.statgraphwidth diff.statnamewidth
  diff.submodule diff.suppressblankempty diff.wordregex diff.wserrorhighlight difftool.prompt
  difftool.trustexitcode extensions.compatobjectformat extensions.objectformat extensions.preciousobjects
  extensions.relativeworktrees extensions.worktreeconfig feature.experimental feature.manyfiles fetch.all
  fetch.fsckobjects fetch.negotiationalgorithm fetch.output fetch.parallel fetch.prune fetch.prunetags
  fetch.recursesubmodules fetch.showforcedupdates fetch.unpacklimit fetch.writecommitgraph
  filter.*.required format.noprefix format.numbered format.pretty format.signoff format.subjectprefix
  format.thread format.useautobase gc.aggressivedepth gc.aggressivewindow gc.auto gc.autodetach
  gc.autopacklimit gc.bigpackthreshold gc.cruftpacks gc.packrefs gc.writecommitgraph
  gitflow.branch.develop gitflow.branch.master gitflow.prefix.bugfix gitflow.prefix.feature
  gitflow.prefix.hotfix gitflow.prefix.release gitflow.prefix.support gitflow.prefix.versiontag
  gpg.mintrustlevel grep.column grep.extendedregexp grep.fullname grep.linenumber grep.patterntype
  grep.threads gui.encoding gui.gcwarning gui.geometry gui.spellingdictionary gui.wmstate
  http.lowspeedlimit http.lowspeedtime http.maxrequests http.postbuffer http.version i18n.commitencoding
  i18n.logoutputencoding index.recordendofindexentries index.recordoffsettable index.skiphash index.sparse
  index.threads index.version init.defaultbranch interactive.singlekey lfs.*.access lfs.*.locksverify
  lfs.locksverify lfs.repositoryformatversion log.abbrevcommit log.date log.decorate log.diffmerges
  log.excludedecoration log.follow log.graphcolors log.initialdecorationset log.mailmap log.showroot
  log.showsignature mailinfo.scissors maintenance.*.auto maintenance.*.enabled maintenance.*.schedule
  maintenance.auto maintenance.autodetach maintenance.strategy merge.*.name merge.autostash
  merge.branchdesc merge.conflictstyle merge.defaulttoupstream merge.directoryrenames merge.ff merge.log
  merge.renamelimit merge.renames merge.renormalize merge.stat merge.suppressdest merge.verbosity
  merge.verifysignatures mergetool.hideresolved mergetool.keepbackup mergetool.keeptemporaries
  mergetool.prompt mergetool.writetotemp notes.displayref notes.mergestrategy notes.rewritemode
  notes.rewriteref pack.compression pack.deltacachelimit pack.deltacachesize pack.depth pack.indexversion
  pack.packsizelimit pack.threads pack.usebitmaps pack.usepathwalk pack.usesparse pack.window
  pack.windowmemory pack.writebitmaphashcache pack.writereverseindex pretty.* protocol.version
  pull.autostash pull.ff pull.rebase push.autosetupremote push.followtags push.negotiate
  push.useforceifincludes rebase.abbreviatecommands rebase.autosquash rebase.autostash rebase.backend
  rebase.forkpoint rebase.missingcommitscheck rebase.rebasemerges rebase.stat rebase.updaterefs
  receive.advertisepushoptions receive.autogc receive.denycurrentbranch receive.denydeletecurrent
  receive.denydeletes receive.denynonfastforwards receive.fsckobjects receive.shallowupdate
  receive.unpacklimit remote.*.followremotehead remote.*.gh-resolved remote.*.glab-resolved
  remote.*.partialclonefilter remote.*.promisor remote.*.prune remote.*.prunetags
  remote.*.skipdefaultupdate remote.*.skipfetchall remote.*.tagopt repack.updateserverinfo
  repack.usedeltabaseoffset repack.writebitmaps rerere.autoupdate rerere.enabled
  splitindex.maxpercentchange splitindex.sharedindexexpire stash.showincludeuntracked stash.showpatch
  stash.showstat status.aheadbehind status.branch status.displaycommentprefix status.relativepaths
  status.renamelimit status.renames status.short status.showstash status.showuntrackedfiles
  status.submodulesummary submodule.*.active submodule.*.branch submodule.*.fetchrecursesubmodules
  submodule.*.ignore submodule.active submodule.fetchjobs submodule.propagatebranches submodule.recurse
  tag.forcesignannotated tag.gpgsign tag.sort transfer.fsckobjects transfer.unpacklimit
  uploadpack.allowanysha1inwant uploadpack.allowfilter uploadpack.allowreachablesha1inwant
  uploadpack.allowtipsha1inwant user.email user.name user.signingkey user.useconfigonly versionsort.suffix
  worktree.guessremote worktree.userelativepaths
`

/** Harmless with these values only. */
const HARMLESS_AS: Readonly<Record<string, Kind>> = {
  'blame.ignorerevsfile': 'file',
  'commit.template': 'file',
  'mailmap.file': 'file',
  'branch.*.pushremote': 'remote',
  'branch.*.remote': 'remote',
  'checkout.defaultremote': 'remote',
  'extensions.partialclone': 'remote',
  'remote.pushdefault': 'remote',
  'core.fsmonitor': FLAG,
  'core.protecthfs': FLAG,
  'core.protectntfs': FLAG,
  'pager.*': FLAG,
  'core.sharedrepository': /^(?:false|true|umask|group|0|1)$/,
  'core.worktree': 'tree',
  'credential.*.helper': /^(?:cache|store|manager|manager-core|osxkeychain|wincred|libsecret|)$/,
  'credential.helper': /^(?:cache|store|manager|manager-core|osxkeychain|wincred|libsecret|)$/,
  'diff.guitool': WORD,
  'diff.tool': WORD,
  'merge.guitool': WORD,
  'merge.tool': WORD,
  'extensions.refstorage': /^(?:files|reftable)$/,
  'filter.lfs.clean': /^git-lfs clean -- %f$/,
  'filter.lfs.process': /^git-lfs filter-process(?: --skip)?$/,
  'filter.lfs.smudge': /^git-lfs smudge (?:--skip )?-- %f$/,
  'gc.pruneexpire': /^(?:never|false)$/,
  'gc.reflogexpire': /^(?:never|false)$/,
  'gc.reflogexpireunreachable': /^(?:never|false)$/,
  'gitflow.path.hooks': 'hooks',
  'gpg.format': /^(?:openpgp|x509|ssh)$/,
  'http.*.sslverify': /^true$/,
  'http.sslverify': /^true$/,
  'merge.*.driver': /^true$/,
  'push.default': /^(?:simple|current|upstream|tracking|nothing)$/,
  'push.recursesubmodules': /^(?:check|no|false)$/,
  'remote.*.fetch': REFSPEC,
  'remote.*.pushurl': ADDRESS,
  'remote.*.url': ADDRESS,
  'submodule.*.url': ADDRESS,
  'submodule.*.update': /^(?:checkout|merge|rebase|none)$/,
}

/** How the value of a setting must look for nobody to be asked, or nothing for a setting that always asks. */
export function harmlessValue(name: string): Kind | undefined {
  const lower = name.toLowerCase()
  return EXACT.get(lower) ?? PATTERNS.find(([pattern]) => pattern.test(lower))?.[1]
}

/** Whether a setting that names a remote is harmless. Git takes any other name for a folder, and runs the hooks there. */
export function isKnownRemote(value: string, remotes: ReadonlySet<string>): boolean {
  return value === '.' || ADDRESS.test(value) || remotes.has(value)
}

export function remotesIn(settings: readonly GitSetting[]): ReadonlySet<string> {
  return new Set(settings.flatMap(({ name }) => /^remote\.(.*)\.url$/s.exec(name)?.[1] ?? []))
}

const ALL: readonly (readonly [string, Kind])[] = [
  ...HARMLESS.trim()
    .split(/\s+/)
    .map(name => [name, /^/] as const),
  ...Object.entries(HARMLESS_AS),
]
const EXACT = new Map(ALL)
const PATTERNS = ALL.filter(([name]) => name.includes('*')).map(([name, kind]) => {
  const parts = name.split('*').map(part => part.replaceAll('.', '\\.'))
  return [new RegExp(`^${parts.join('.*')}$`, 's'), kind] as const
})

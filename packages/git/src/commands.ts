import { mayBeSecret } from './mayBeSecret.ts'
import { type Given, type Options, optionsNamed } from './options.ts'

/** What a command does, with certain options and words. */
export interface Deed {
  /**
   * `repository` stands for hooks, filters and whatever else a repository names, `words` for what the command itself
   * names, too. Without any, git can do without the repository's own settings.
   */
  readonly runs: 'nothing' | 'repository' | 'words'
  /** `versions` are all that git keeps, `files` also those of the project. */
  readonly changes: 'nothing' | 'versions' | 'settings' | 'files'
  /** Whether what was there before can be had again. */
  readonly before: 'kept' | 'unsure' | 'lost'
  readonly talks: 'nobody' | 'gets' | 'sends'
}

/**
 * What the words of a command are. Git reads through no link to the project's `paths`, but shows files behind linked folders
 * where these are `shown` or `searched` for the first word, and opens others as they are. `names` are no places, and of
 * `server` the first word is one.
 */
export type Words = 'paths' | 'shown' | 'searched' | 'files' | 'names' | 'server'

export interface Row extends Deed {
  readonly options: Options
  readonly words: Words
  /** A look at settings or places, which git can tell only with the repository's own. It opens none of its lists. */
  readonly looksAtSettings: boolean
  /** What follows the first word is no option. */
  readonly endsAtWord: boolean
  /** What has to be so besides. `isFile` tells whether a word is the name of a file that is there. */
  readonly when: (given: Given, isFile: (word: string) => boolean) => boolean
}

type Extras = Partial<Omit<Row, keyof Deed | 'options'>>

function row(deed: Deed, options = '', extras: Extras = {}): Row {
  return {
    ...deed,
    options: optionsNamed(options),
    words: 'paths',
    looksAtSettings: false,
    endsAtWord: false,
    when: () => true,
    ...extras,
  }
}

const LOOKS: Deed = { runs: 'nothing', changes: 'nothing', before: 'kept', talks: 'nobody' }
/** Looks with what the repository names. */
const READS: Deed = { ...LOOKS, runs: 'repository' }
/** Adds to what git keeps. */
const ADDS: Deed = { ...READS, changes: 'versions' }
/** Changes what git keeps, or what is noted for the next commit. */
const SORTS: Deed = { ...ADDS, before: 'unsure' }
const SETS: Deed = { ...SORTS, changes: 'settings' }
/** Changes the project's files, and git keeps what was there or refuses. */
const BRINGS: Deed = { ...ADDS, changes: 'files' }
const REWRITES: Deed = { ...BRINGS, before: 'unsure' }
const DROPS: Deed = { ...ADDS, before: 'lost' }
const DISCARDS: Deed = { ...BRINGS, before: 'lost' }
const gets = (deed: Deed): Deed => ({ ...deed, talks: 'gets' })
const sends = (deed: Deed): Deed => ({ ...deed, talks: 'sends' })

const atSettings = (options = '', extras: Extras = {}) =>
  row(LOOKS, options, { words: 'names', looksAtSettings: true, ...extras })

const has = ({ options }: Given, names: string) => names.split(' ').some(name => options.has(name))
const noWords = ({ words, paths }: Given) => words.length + paths.length === 0

/** The signatures that "%G" shows are checked by another program. */
const hasPlainFormat = ({ values }: Given) =>
  values.every(([name, value]) => !/^--(?:format|pretty)$/.test(name) || !/%[-+ ]?[G(]/.test(value))

/** The same of branches and tags, where names stand in brackets, and alone to sort by. */
const namesPlainFields = ({ values }: Given) =>
  values.every(([name, value]) => {
    if (name === '--sort') return FIELD.test(value.replace(/^-/, ''))
    return (
      name !== '--format' || [...value.matchAll(/%\(([^)]*)/g)].every(([, field = '']) => FIELD.test(field))
    )
  })

const FIELD =
  /^\*?(?:refname|object(?:name|type|size)|upstream|push|HEAD|symref|worktreepath|(?:author|committer|tagger|creator)(?:name|email|date)?|subject|body|contents(?::(?:subject|body|lines=\d+))?|version|v|ahead-behind|align|color|if|then|else|end)(?::[\w:=,./%@ -]*)?$/

const DIFF = `-p -u -s --patch --no-patch -U= --unified= --raw --patch-with-raw --patch-with-stat --stat? --compact-summary
  --numstat --shortstat --dirstat? --cumulative --summary --name-only --name-status --color? --color-moved? --color-words?
  --word-diff? --word-diff-regex= --no-renames --check --full-index --binary --abbrev? -B? -M? -C? -D --break-rewrites?
  --find-renames? --find-copies? --find-copies-harder --irreversible-delete -l= --diff-filter= -S= -G= --find-object=
  --pickaxe-all --pickaxe-regex -R --relative? -a --text --ignore-cr-at-eol --ignore-space-at-eol -b --ignore-space-change
  -w --ignore-all-space --ignore-blank-lines -I= --inter-hunk-context= -W --function-context --exit-code --quiet -q
  --no-ext-diff --no-textconv --minimal --patience --histogram --diff-algorithm= --indent-heuristic -z --no-prefix
  --src-prefix= --dst-prefix= --line-prefix= -r -t --root`

const LOG = `${DIFF} -# -n= --max-count= --skip= --since= --after= --until= --before= --author= --committer= --grep=
  --all-match --invert-grep -i --regexp-ignore-case --basic-regexp -E --extended-regexp -F --fixed-strings -P
  --perl-regexp --merges --no-merges --min-parents= --max-parents= --first-parent --not --all --branches? --tags?
  --remotes? --glob= --exclude= --reflog --ignore-missing --cherry-mark --cherry-pick --cherry --left-only --right-only
  --left-right -g --walk-reflogs --merge --boundary --simplify-by-decoration --show-pulls --full-history --dense --sparse
  --simplify-merges --ancestry-path? --date-order --author-date-order --topo-order --reverse --no-walk? --pretty?
  --format= --abbrev-commit --oneline --encoding= --expand-tabs? --notes? --relative-date --date= --parents --children
  --graph --count --follow --decorate? --decorate-refs= --decorate-refs-exclude= --clear-decorations --source --log-size
  -L= --mailmap --use-mailmap -c --cc -m`

const FILTER = '--merged= --no-merged= --contains= --no-contains= --points-at='
const LIST = `-l --list ${FILTER} --sort= --format= --color? --column? --no-column -i --ignore-case`
const IN_LIST = `--list -l ${FILTER.replaceAll('=', '')}`

/** Of commands that join versions, and may stop in between. */
const JOIN = `-n -e --edit --signoff -q --quiet -v --verbose --cleanup= --rerere-autoupdate -X= --strategy-option= -S?
  --gpg-sign? --continue --skip --quit --allow-empty --allow-empty-message --verify --progress --autostash --stat`
const MERGE = `${JOIN} -m= --message= -F< --file< --ff --ff-only --squash --commit --summary --log? --verify-signatures
  --into-name= --allow-unrelated-histories --overwrite-ignore`
const PICK = `${JOIN} -s --no-commit -m= --mainline= -x --ff --keep-redundant-commits --reference`
const REBASE = `${JOIN} --onto= --keep-base --committer-date-is-author-date --reset-author-date -C= --ignore-whitespace
  --whitespace= -f --force-rebase --ff --edit-todo --show-current-patch --apply -m --merge -i --interactive --empty=
  --autosquash --update-refs -r --rebase-merges? --fork-point --root --reapply-cherry-picks`
const APPLY = `-3 --3way --exclude= --include= -p= -C= --whitespace= --ignore-space-change --ignore-whitespace --reject
  --directory= -q --quiet -v --verbose`
const AM = `${APPLY} ${JOIN} -s -u --utf8 -k --keep --keep-non-patch -m --message-id --keep-cr -c --scissors --patch-format=
  -r --resolved --show-current-patch? --committer-date-is-author-date --ignore-date --empty=`
const PATHS_FROM = '--pathspec-from-file< --pathspec-file-nul'
const SWITCH = `--guess -q --quiet --recurse-submodules? --progress -d --detach -t --track? --orphan= --overwrite-ignore
  --ignore-other-worktrees`
const CHECKOUT = `${SWITCH} -b= -l --overlay`
const RESTORE = `-s= --source= -S --staged -W --worktree --ignore-unmerged --overlay -q --quiet --recurse-submodules?
  --progress -m --merge --conflict= -2 --ours -3 --theirs -p --patch --ignore-skip-worktree-bits ${PATHS_FROM}`

const TALK = '-4 --ipv4 -6 --ipv6 -q --quiet -v --verbose --progress --tags'
const FETCH = `${TALK} -a --append --atomic --all --multiple --dry-run --porcelain -k --keep -n -t --set-upstream
  --unshallow --update-shallow --refetch --recurse-submodules? --auto-maintenance --auto-gc
  --write-fetch-head --write-commit-graph --show-forced-updates --depth= --deepen= --shallow-since= --shallow-exclude=
  -j= --jobs= --refmap= --negotiation-tip= -o= --server-option= --filter=`
const FETCH_OVER = `${FETCH} -u --update-head-ok -f --force -p --prune -P --prune-tags`
const PUSH = `${TALK} --all --branches -n --dry-run --porcelain -u --set-upstream --thin --verify --follow-tags --signed?
  --atomic --recurse-submodules= --force-if-includes -o= --push-option= --repo=`

const CONFIG = `--global --system --local --worktree -t= --type= --bool --int --bool-or-int --bool-or-str --path
  --expiry-date -z --null --includes --show-origin --show-scope --fixed-value`
const GET = '--get --get-all --get-regexp --get-urlmatch --get-color --get-colorbool -l --list'
const CONFIG_GET = `${CONFIG} ${GET} --name-only --default= --all --regexp --url= --value=`

/** Of a single setting. Where it asks for several, `refusalOfSecrets` looks at all. */
const asksForOpen = (given: Given) =>
  has(given, SEVERAL) || given.words.slice(0, 1).every(name => !mayBeSecret(name))
const SEVERAL = '--get-regexp --get-urlmatch --regexp -l --list'

const NOTES = '-f --force -m= --message= -F< --file< -c= -C= --reuse-message= --reedit-message= --allow-empty'

/**
 * What each command of git does. The first row counts that has all of a command's options, and those before it are narrower.
 * A command that isn't here, or has an option that isn't, may do anything, so an option belongs here only if git's
 * manual and a trial agree. Behind a command can stand a part of its own, as in "stash list".
 */
export const COMMANDS: Readonly<Record<string, readonly Row[]>> = {
  add: [
    row(
      ADDS,
      `-n --dry-run -v --verbose -i --interactive -p --patch -e --edit -f --force -u --update --renormalize -N
      --intent-to-add -A --all --ignore-removal --refresh --ignore-errors --ignore-missing --sparse --chmod= ${PATHS_FROM}`,
    ),
  ],
  am: [row(REWRITES, AM, { words: 'files' }), row(DISCARDS, `${AM} --abort`, { words: 'files' })],
  apply: [
    row(
      REWRITES,
      `${APPLY} --add --stat --numstat --summary --check --index -N --intent-to-add --cached --apply -z -R --reverse
      --unidiff-zero --allow-overlap --inaccurate-eof --recount --allow-empty`,
      { words: 'files' },
    ),
  ],
  archive: [
    row(READS, '--format= --prefix= -l --list -v --verbose -# --add-file< --worktree-attributes'),
    // Its other options can name a server.
    row(gets(REWRITES), '--format= --prefix= -v --verbose -# --add-file< -o= --output= --remote='),
  ],
  bisect: [row(REWRITES, '--no-checkout --first-parent --term-good= --term-bad= --term-new= --term-old=')],
  'bisect log': [row(LOOKS)],
  'bisect run': [row({ ...REWRITES, runs: 'words' }, '', { endsAtWord: true })],
  blame: [
    row(
      LOOKS,
      `-L= -w -e -s -l -t -c -b -f -n -p --root --show-stats --porcelain --line-porcelain --incremental --show-email
      --show-name --show-number --minimal --abbrev? -C? -M? --date= --since= --reverse --first-parent --encoding=
      --color-lines --color-by-age --score-debug --ignore-rev=`,
      { words: 'shown' },
    ),
    row(READS, '-L= -w -e -s -p --ignore-revs-file< --contents< -S<', { words: 'shown' }),
  ],
  branch: [
    row(LOOKS, `-a --all -r --remotes -v --verbose --abbrev? --show-current ${LIST}`, {
      when: given => (noWords(given) || has(given, IN_LIST)) && namesPlainFields(given),
    }),
    row(ADDS, '-q --quiet -t --track? -c --copy --create-reflog'),
    row(SORTS, '-q --quiet -t -d --delete -r --remotes -m --move --edit-description --unset-upstream'),
    row(SETS, '-q --quiet -u= --set-upstream-to='),
    row(DROPS, '-q --quiet -t --track? -d --delete -D -m --move -M -c --copy -C -f --force -r --remotes'),
  ],
  bundle: [row(REWRITES, '-q --quiet --all --progress --version=', { words: 'files' })],
  'cat-file': [row(LOOKS, '-p -t -s -e --batch --batch-check --buffer')],
  'check-attr': [row(LOOKS, '-a --all -z --cached')],
  'check-ignore': [row(LOOKS, '-v --verbose -q --quiet -n --non-matching --no-index -z')],
  checkout: [
    row(BRINGS, CHECKOUT, {
      when: ({ words, paths }, isFile) => paths.length === 0 && words.length < 2 && !words.some(isFile),
    }),
    row(DISCARDS, `${CHECKOUT} ${RESTORE} -B= -f --force`),
  ],
  cherry: [row(LOOKS, '-v --abbrev?')],
  'cherry-pick': [row(BRINGS, PICK), row(DISCARDS, `${PICK} --abort`)],
  clean: [
    row(LOOKS, '-n --dry-run -d -x -X -e= --exclude= -q --quiet -f --force', {
      when: given => has(given, '-n --dry-run'),
    }),
    row(DISCARDS, '-d -x -X -e= --exclude= -q --quiet -f --force -i --interactive'),
  ],
  clone: [
    row(
      gets(REWRITES),
      `${TALK} -l --local --hardlinks -s --shared --dissociate -n --no-checkout --bare --mirror --single-branch
      --recurse-submodules? --recursive? --shallow-submodules --remote-submodules --reject-shallow --sparse
      --also-filter-submodules -b= --branch= -o= --origin= -j= --jobs= --depth= --shallow-since= --shallow-exclude=
      --filter= --server-option= --revision= --ref-format= -c= --config= --template=`,
      { words: 'server' },
    ),
  ],
  commit: [
    row(
      ADDS,
      `-a --all -m= --message= -F< --file< -t< --template< -c= --reedit-message= -C= --reuse-message= --fixup= --squash=
      --reset-author --trailer= -s --signoff -e --edit --cleanup= --status -S? --gpg-sign? -i --include -o --only -p
      --patch --interactive -n --verify --dry-run --short --branch --ahead-behind --porcelain --long -z --null --amend
      --post-rewrite -u? --untracked-files? --author= --date= --allow-empty --allow-empty-message -q --quiet -v
      --verbose ${PATHS_FROM}`,
    ),
  ],
  config: [
    atSettings(CONFIG_GET, {
      endsAtWord: true,
      when: given => (has(given, GET) || given.words.length === 1) && asksForOpen(given),
    }),
    row(READS, `${CONFIG_GET} -f< --file< --blob=`, {
      words: 'names',
      endsAtWord: true,
      when: given => has(given, GET) || given.words.length === 1,
    }),
    row(SETS, `${CONFIG} -f< --file< --replace-all --add --unset --unset-all --remove-section -e --edit`, {
      words: 'names',
      endsAtWord: true,
    }),
  ],
  'config get': [
    atSettings(CONFIG_GET, { endsAtWord: true, when: asksForOpen }),
    row(READS, `${CONFIG_GET} -f< --file< --blob=`, { words: 'names', endsAtWord: true }),
  ],
  'config list': [atSettings(CONFIG_GET, { endsAtWord: true })],
  'config set': [
    row(SETS, `${CONFIG} -f< --file< --all --append --value=`, { words: 'names', endsAtWord: true }),
  ],
  'config unset': [row(SETS, `${CONFIG} -f< --file< --all --value=`, { words: 'names', endsAtWord: true })],
  'count-objects': [atSettings('-v --verbose -H --human-readable')],
  describe: [
    row(
      LOOKS,
      '--all --tags --abbrev? --candidates= --exact-match --long --match= --exclude= --always --first-parent',
    ),
    row(READS, '--all --tags --abbrev? --long --match= --exclude= --always --dirty? --broken? --contains'),
  ],
  diff: [
    row(LOOKS, `${DIFF} --cached --staged --merge-base --base --ours --theirs -#`, { words: 'shown' }),
    row(
      READS,
      `${DIFF} --cached --staged --no-index --ext-diff --textconv --submodule? --ignore-submodules? -O<`,
      {
        words: 'shown',
      },
    ),
  ],
  'diff-files': [row(READS, DIFF, { words: 'shown' })],
  'diff-index': [row(READS, `${DIFF} --cached -m`, { words: 'shown' })],
  'diff-tree': [row(LOOKS, `${DIFF} --no-commit-id -m -c --cc -v --always`)],
  fetch: [
    row(gets(ADDS), FETCH, {
      words: 'server',
      when: ({ words }) => !words.some(word => /^\+|.:/.test(word)),
    }),
    row(gets(SORTS), FETCH_OVER, { words: 'server' }),
  ],
  'for-each-ref': [
    row(
      LOOKS,
      `--count= --format= --sort= --color? -s --shell -p --perl --python --tcl ${FILTER} --ignore-case`,
      {
        when: namesPlainFields,
      },
    ),
  ],
  'format-patch': [
    row(
      REWRITES,
      `${LOG} -o= --output-directory= --stdout -N -k --cover-letter -v= --start-number= --numbered --subject-prefix=
      --rfc --base= --signoff --attach? --inline? --zero-commit`,
    ),
  ],
  fsck: [
    row(
      READS,
      `--full --strict --unreachable --dangling --connectivity-only --name-objects --progress --verbose --root --tags
      --cache --reflogs`,
    ),
  ],
  gc: [
    row(SORTS, '-q --quiet --aggressive --auto --cruft --keep-largest-pack --detach'),
    row(DROPS, '-q --quiet --aggressive --auto --cruft --force --prune?'),
  ],
  grep: [
    row(
      LOOKS,
      `--cached --untracked --exclude-standard -v --invert-match -i --ignore-case -w --word-regexp -a --text -I -r
      --recursive --max-depth= -E --extended-regexp -G --basic-regexp -F --fixed-strings -P --perl-regexp -n
      --line-number --column -h -H --full-name -l --files-with-matches --name-only -L --files-without-match -z --null -o
      --only-matching -c --count --color? --break --heading -C= --context= -B= --before-context= -A= --after-context=
      --threads= -# -p --show-function -W --function-context -e= --and --or --not -q --quiet --all-match -m= --max-count=`,
      { words: 'searched' },
    ),
    row(READS, '-n -i -r -E -F -l -f< --no-index --recurse-submodules --textconv', { words: 'searched' }),
  ],
  'hash-object': [row(ADDS, '-w -t= --stdin --path= --filters --literally', { words: 'files' })],
  help: [atSettings('-a --all -g --guides -c --config', { when: noWords })],
  init: [row(ADDS, '-q --quiet --bare --object-format= --ref-format= -b= --initial-branch= --shared?')],
  'lfs env': [row(READS)],
  'lfs install': [row(SETS, '--local --worktree --skip-smudge --skip-repo --force')],
  'lfs ls-files': [row(READS, '-l --long -s --size -a --all -n --name-only')],
  'lfs status': [row(READS, '-p --porcelain -j --json')],
  'lfs track': [row(REWRITES, '-v --verbose -d --dry-run --filename --lockable')],
  'lfs untrack': [row(REWRITES)],
  log: [row(LOOKS, LOG, { when: hasPlainFormat })],
  'ls-files': [
    row(
      LOOKS,
      `-z -t -v -f -c --cached -d --deleted -m --modified -o --others -i --ignored -s --stage -k --killed --directory
      --eol --empty-directory -u --unmerged --resolve-undo -x= --exclude= --exclude-standard --full-name --error-unmatch
      --with-tree= --abbrev? --deduplicate --sparse`,
    ),
  ],
  'ls-remote': [
    row(
      gets(READS),
      `${TALK} -h --heads --branches -t --refs --exit-code --get-url --symref -o= --server-option= --sort=`,
      { words: 'server' },
    ),
  ],
  'ls-tree': [
    row(
      LOOKS,
      '-d -r -t -l --long -z --name-only --name-status --object-only --full-name --full-tree --abbrev?',
    ),
  ],
  merge: [row(BRINGS, MERGE), row(DISCARDS, `${MERGE} --abort`)],
  'merge-base': [row(LOOKS, '-a --all --octopus --independent --is-ancestor --fork-point')],
  mv: [
    row(BRINGS, '-v --verbose -n --dry-run -k --sparse'),
    row(DISCARDS, '-v --verbose -n --dry-run -k --sparse -f --force'),
  ],
  'name-rev': [row(LOOKS, '--tags --refs= --exclude= --all --name-only --always --undefined')],
  notes: [row(LOOKS, '--ref=', { when: noWords }), row(SORTS, `--ref= ${NOTES}`)],
  'notes list': [row(LOOKS, '--ref=')],
  'notes show': [row(LOOKS, '--ref=')],
  prune: [row(DROPS, '-n --dry-run -v --verbose --progress --expire=')],
  pull: [
    row(
      gets(REWRITES),
      `${FETCH_OVER} -r --rebase? --ff --ff-only --commit -e --edit --squash --log? --signoff --stat --autostash
      --allow-unrelated-histories --verify --verify-signatures -X= --strategy-option=`,
      { words: 'server' },
    ),
  ],
  push: [
    row(sends(SORTS), PUSH, {
      words: 'server',
      // With such a sign it replaces or removes what is there.
      when: ({ words }) => !words.some(word => /^[+:]/.test(word)),
    }),
    row(sends(DROPS), `${PUSH} --mirror -d --delete -f --force --force-with-lease? --prune`, {
      words: 'server',
    }),
  ],
  'range-diff': [row(READS, `${DIFF} --creation-factor= --left-only --right-only`)],
  rebase: [
    row(REWRITES, REBASE),
    row(DISCARDS, `${REBASE} --abort`),
    row({ ...REWRITES, runs: 'words' }, `${REBASE} -x= --exec=`),
  ],
  reflog: [
    // Any other word could be something that a newer git does.
    row(LOOKS, LOG, {
      when: given => hasPlainFormat(given) && given.words.every(word => /^HEAD|[@/]/.test(word)),
    }),
    row(DROPS, LOG),
  ],
  'reflog show': [row(LOOKS, LOG, { when: hasPlainFormat })],
  'reflog exists': [row(LOOKS)],
  remote: [atSettings('-v --verbose', { when: noWords }), row(gets(SORTS), '-v --verbose')],
  'remote add': [
    row(SETS, '-t= -m= --tags --mirror?', { words: 'names' }),
    row(gets(SETS), '-t= -m= --tags --mirror? -f --fetch', { words: 'names' }),
  ],
  'remote get-url': [atSettings('--push --all')],
  ...Object.fromEntries(
    ['remove', 'rename', 'rm', 'set-branches', 'set-url'].map(part => [
      `remote ${part}`,
      [row(SETS, '--add --push --delete --progress', { words: 'names' })],
    ]),
  ),
  repack: [
    row(SORTS, '-a -A -d -f -F -l -n -q --quiet -b --write-bitmap-index --window= --depth= --threads='),
  ],
  reset: [
    row(SORTS, `--soft --mixed -q --quiet -N --intent-to-add --refresh ${PATHS_FROM}`),
    row(REWRITES, '--keep -q --quiet'),
    row(DISCARDS, '--hard --merge -q --quiet -p --patch --recurse-submodules?'),
  ],
  restore: [
    row(SORTS, RESTORE, { when: given => has(given, '-S --staged') && !has(given, '-W --worktree') }),
    row(DISCARDS, RESTORE),
  ],
  'rev-list': [row(LOOKS, `${LOG} --objects --header --timestamp`, { when: hasPlainFormat })],
  'rev-parse': [
    atSettings(
      '--git-dir --git-common-dir --absolute-git-dir --is-inside-git-dir --is-bare-repository --is-shallow-repository',
      { when: noWords },
    ),
    row(
      LOOKS,
      `--abbrev-ref? --short? --verify -q --quiet --symbolic --symbolic-full-name --all --branches? --tags? --remotes?
      --show-toplevel --show-cdup --show-prefix --is-inside-work-tree`,
    ),
  ],
  revert: [row(BRINGS, PICK), row(DISCARDS, `${PICK} --abort`)],
  rm: [
    row(SORTS, `--cached -r -f --force -q --quiet -n --dry-run --ignore-unmatch --sparse ${PATHS_FROM}`, {
      when: given => has(given, '--cached'),
    }),
    row(REWRITES, `-r -q --quiet -n --dry-run --ignore-unmatch --sparse ${PATHS_FROM}`),
    row(DISCARDS, `-r -f --force -q --quiet -n --dry-run --ignore-unmatch --sparse ${PATHS_FROM}`),
  ],
  shortlog: [row(LOOKS, `${LOG} -s --summary -n --numbered -e --email --group=`, { when: hasPlainFormat })],
  show: [row(LOOKS, LOG, { when: hasPlainFormat })],
  'show-ref': [
    row(LOOKS, '--head --tags --heads --branches -d --dereference -s --hash? --verify -q --quiet --abbrev?'),
  ],
  'sparse-checkout': [row(REWRITES, '--cone --sparse-index --skip-checks')],
  'sparse-checkout list': [atSettings()],
  stash: [
    row(
      BRINGS,
      `-m= --message= -u --include-untracked -a --all -k --keep-index -S --staged -q --quiet -p --patch ${PATHS_FROM}`,
    ),
  ],
  ...Object.fromEntries(
    ['apply', 'branch', 'pop'].map(part => [`stash ${part}`, [row(REWRITES, '--index -q --quiet')]]),
  ),
  ...Object.fromEntries(['clear', 'drop'].map(part => [`stash ${part}`, [row(DROPS, '-q --quiet')]])),
  'stash list': [row(LOOKS, LOG, { when: hasPlainFormat })],
  'stash show': [row(LOOKS, `${DIFF} --include-untracked --only-untracked`)],
  status: [
    row(
      LOOKS,
      `-s --short -b --branch --show-stash --porcelain? --long -v --verbose -u? --untracked-files? --ignored? -z --column?
      --no-column --ahead-behind --renames --find-renames?`,
    ),
  ],
  submodule: [
    row(LOOKS, '--recursive --cached', { when: noWords }),
    row(
      gets(REWRITES),
      `-q --quiet --init --remote --recursive -N -f --force --checkout --merge --rebase --depth= --jobs= --progress -b=
      --name= --all --cached --files -n= --summary-limit=`,
    ),
  ],
  'submodule status': [row(LOOKS, '--cached')],
  'submodule foreach': [row({ ...gets(REWRITES), runs: 'words' }, '--recursive', { endsAtWord: true })],
  switch: [
    row(BRINGS, `${SWITCH} -c= --create=`),
    row(
      DISCARDS,
      `${SWITCH} -c= --create= -C= --force-create= -m --merge --conflict= -f --force --discard-changes`,
    ),
  ],
  'symbolic-ref': [
    row(LOOKS, '--short -q --quiet --recurse', { when: ({ words }) => words.length === 1 }),
    row(SORTS, '-q --quiet -d --delete -m='),
  ],
  tag: [
    row(LOOKS, `-n? ${LIST}`, {
      when: given => (noWords(given) || has(given, `${IN_LIST} -n`)) && namesPlainFields(given),
    }),
    row(
      ADDS,
      '-a --annotate -m= --message= -F< --file< -e --edit -s --sign --cleanup= -u= --local-user= --create-reflog',
    ),
    row(DROPS, '-a --annotate -m= --message= -F< --file< -s --sign -d --delete -f --force'),
  ],
  'update-index': [
    row(SORTS, '--add --remove --refresh -q --really-refresh --assume-unchanged --skip-worktree --chmod='),
  ],
  'update-ref': [row(SORTS, '-m= --deref --create-reflog'), row(DROPS, '-d -m= --deref')],
  version: [atSettings('--build-options')],
  whatchanged: [row(LOOKS, LOG, { when: hasPlainFormat })],
  worktree: [
    row(
      REWRITES,
      '-q --quiet -b= -B= -d --detach --checkout --guess-remote --track --lock --reason= --orphan',
    ),
  ],
  'worktree list': [atSettings('--porcelain -v --verbose -z')],
  'worktree remove': [row(REWRITES), row(DISCARDS, '-f --force')],
}

/**
 * What may stand in front of a command. The first say only where it works or how git shows things, and Velmora never lets
 * it show them in another program.
 */
const PLAIN = '-C= -P --no-pager -p --paginate --no-optional-locks'
export const PLAIN_IN_FRONT = optionsNamed(`${PLAIN} -c=`)
export const HARMLESS_IN_FRONT = optionsNamed(
  `${PLAIN} -c= -v -h --version --help --bare --git-dir= --work-tree= --no-replace-objects --literal-pathspecs
  --glob-pathspecs --noglob-pathspecs --icase-pathspecs`,
)
/** What the others lead to can be a program or another repository. */
export const ALL_IN_FRONT = new Map([
  ...HARMLESS_IN_FRONT,
  ...optionsNamed('--config-env= --namespace= --shallow-file= --attr-source= --super-prefix= --exec-path?'),
])

/** Settings for one command that only say how it shows things. */
export const ONLY_SHOWS = /^(?:color\.[\w.]+|core\.(?:abbrev|quotepath)|core\.pager(?==(?:cat|less)?$))=/i

import { harmlessValue } from './harmlessSettings.ts'

/** Their settings hold names, addresses and ways to work. Addresses are shown without their passwords. */
const OPEN = new Set(
  `advice alias am apply author blame branch checkout clean color column commit committer core diff difftool extensions
  feature fetch filter format gc gpg grep gui help i18n include includeif index init interactive lfs log mailmap
  maintenance merge mergetool notes pack pager pretty protocol pull push rebase receive remote rerere safe sequence status
  stash submodule tag trailer transfer url user versionsort worktree`.split(/\s+/),
)

/** Whether a setting could hold a password, as headers and the settings of mail and other services do. */
export function mayBeSecret(name: string, value?: string): boolean {
  const [section = ''] = name.toLowerCase().split('.')
  if (OPEN.has(section)) return false
  // Only a helper that is written there itself says a password.
  if (section === 'credential') return value === undefined || !PROGRAM.test(value)
  if (/^http\..*(?:followredirects|schannel\w+|ssl\w+)$/is.test(name)) return false
  const harmless = harmlessValue(name)
  return !(harmless instanceof RegExp && harmless.test(value ?? ''))
}

const PROGRAM = /^!?[\w .:~@\\/"'()-]*$/

import { cpp } from '@codemirror/lang-cpp'
import { css } from '@codemirror/lang-css'
import { html } from '@codemirror/lang-html'
import { java } from '@codemirror/lang-java'
import { javascript } from '@codemirror/lang-javascript'
import { json } from '@codemirror/lang-json'
import { markdown } from '@codemirror/lang-markdown'
import { php } from '@codemirror/lang-php'
import { python } from '@codemirror/lang-python'
import { rust } from '@codemirror/lang-rust'
import { sql } from '@codemirror/lang-sql'
import { xml } from '@codemirror/lang-xml'
import { yaml } from '@codemirror/lang-yaml'
import { LanguageSupport } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import { goSupport } from './goSupport.ts'
import { indentBroken } from './indentBroken.ts'
import { indentEntries } from './indentEntries.ts'
import { indentStatement } from './indentStatement.ts'
import { tripleQuotes } from './tripleQuotes.ts'

export interface LanguageInfo {
  readonly label: string
  /** Makes the grammar, if there is one. */
  readonly support: (() => LanguageSupport) | null
}

/** The language of a file, by its name alone. */
export function languageFor(name: string): LanguageInfo {
  const lower = name.toLowerCase()
  const extension = lower.slice(lower.lastIndexOf('.') + 1)
  const known = LANGUAGES.get(extension)
  if (known) return known
  return { label: lower.includes('.') ? extension.toUpperCase() : 'Plain text', support: null }
}

function withMore({ language, support }: LanguageSupport, more: Extension): LanguageSupport {
  return new LanguageSupport(language, [support, more])
}

/** For languages whose lines may end without one. */
function withoutSemicolons(support: LanguageSupport): LanguageSupport {
  return withMore(support, indentBroken)
}

const LANGUAGES: ReadonlyMap<string, LanguageInfo> = new Map(
  (
    [
      ['ts mts cts', 'TypeScript', () => withoutSemicolons(javascript({ typescript: true }))],
      ['tsx', 'TypeScript React', () => withoutSemicolons(javascript({ typescript: true, jsx: true }))],
      ['js mjs cjs', 'JavaScript', () => withoutSemicolons(javascript())],
      ['jsx', 'JavaScript React', () => withoutSemicolons(javascript({ jsx: true }))],
      ['py pyw', 'Python', () => withMore(python(), tripleQuotes)],
      ['html htm', 'HTML', html],
      ['vue', 'Vue', html],
      ['svelte', 'Svelte', html],
      ['css', 'CSS', css],
      ['scss', 'SCSS', css],
      ['less', 'LESS', css],
      ['json jsonc', 'JSON', json],
      ['md mdx markdown', 'Markdown', markdown],
      ['rs', 'Rust', rust],
      ['c h', 'C', cpp],
      ['cpp cc hpp cxx', 'C++', cpp],
      ['java', 'Java', java],
      ['kt', 'Kotlin', java],
      ['go', 'Go', () => withoutSemicolons(goSupport())],
      ['php', 'PHP', php],
      ['sql', 'SQL', () => withMore(sql(), indentStatement)],
      ['yml yaml', 'YAML', () => withMore(yaml(), indentEntries)],
      ['xml svg plist', 'XML', xml],
      ['sh bash zsh', 'Shell', null],
    ] as const
  ).flatMap(([extensions, label, support]) =>
    extensions
      .split(' ')
      .map((extension): [string, LanguageInfo] => [
        extension,
        { label, support: support && (() => support()) },
      ]),
  ),
)

import { memo, useEffect, useState } from 'react'
import { copyText, ErrorNote, Icon } from '../../kit/index.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'

interface Props {
  readonly info: string
  readonly code: string
  /** Proposes the code for the file that it names; absent while more of it may come. */
  readonly onApply?: ((block: AppliedBlock) => Promise<void>) | undefined
}

export interface AppliedBlock {
  readonly path: string
  readonly language: string | null
  readonly code: string
}

/** Code in an answer, to be copied, or applied to the file that it names. */
export const CodeBlock = memo(function CodeBlock({ info, code, onApply }: Props) {
  const { path, language } = readInfo(info)
  const { error, attempt } = useAttempt()
  return (
    <figure className="code-block">
      <figcaption>
        {path && <FileGlyph name={path} />}
        <span className="grow">{path ?? language ?? 'code'}</span>
        <Copy text={code} />
        {path && onApply && (
          <button
            type="button"
            className="button small"
            onClick={() => void attempt(() => onApply({ path, language, code }))}
          >
            Apply
          </button>
        )}
      </figcaption>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled from the keyboard */}
      <pre tabIndex={0}>{code}</pre>
      <ErrorNote error={error} />
    </figure>
  )
})

/** What stands behind the opening fence: a language, a file, or both, in the ways in which models write them. */
export function readInfo(info: string): { readonly path: string | null; readonly language: string | null } {
  const named = /\b(?:title|file|filename|path)=(?:"([^"]+)"|'([^']+)'|(\S+))/i.exec(info)
  const [first = '', ...more] = info
    .replace(named?.[0] ?? '', '')
    .split(/\s+/)
    .filter(Boolean)
  const [, joined = first, behind] = /^([\w+#-]{2,}):(\S*[./]\S*)$/.exec(first) ?? []
  const path =
    named?.slice(1).find(Boolean) ??
    behind ??
    more.find(word => /[./]/.test(word)) ??
    (joined.includes('/') ? joined : null)
  return {
    path: path?.replaceAll('\\', '/').replace(/^\.\/+/, '') ?? null,
    language: joined && joined !== path ? joined : null,
  }
}

function Copy({ text }: { readonly text: string }) {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), 1400)
    return () => clearTimeout(timer)
  }, [copied])
  return (
    <button type="button" className="button small quiet" onClick={() => copyText(text) && setCopied(true)}>
      {copied && <Icon name="check" size={14} />}
      {copied ? 'Copied' : 'Copy'}
    </button>
  )
}

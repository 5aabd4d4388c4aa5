import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { SearchMatch, SearchResult } from '../../../src/shared/bridge/index.ts'
import { ErrorNote } from '../../kit/index.ts'
import { thrownMessage } from '../../text/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { FileName } from '../files/FileName.tsx'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { LongList } from './LongList.tsx'

const DELAY_MS = 250
const MAX_SHOWN = 50

interface Props {
  readonly api: WorkbenchApi
  readonly field: RefObject<HTMLInputElement | null>
}

/** Searches the text of every file while the user types. */
export function SearchPanel({ api, field }: Props) {
  useLayoutEffect(() => field.current?.focus(), [field])
  const [query, setQuery] = useState('')
  const [regex, setRegex] = useState(false)
  const [caseSensitive, setCaseSensitive] = useState(false)
  const { result, busy, error } = useSearch(query, regex, caseSensitive)
  const groups = useMemo(() => groupByFile(result?.matches ?? []), [result])
  const rows = useMemo(() => groups.flatMap(rowsOf), [groups])
  return (
    <>
      <div className="pane-form">
        <input
          ref={field}
          className="text-field"
          placeholder="Search in files"
          aria-label="Search in files"
          spellCheck={false}
          value={query}
          onChange={event => setQuery(event.target.value)}
        />
        <div className="actions">
          <button
            type="button"
            className="chip"
            title="Match case"
            aria-pressed={caseSensitive}
            onClick={() => setCaseSensitive(!caseSensitive)}
          >
            Aa
          </button>
          <button
            type="button"
            className="chip"
            title="Regular expression"
            aria-pressed={regex}
            onClick={() => setRegex(!regex)}
          >
            .*
          </button>
        </div>
        <ErrorNote error={error} />
        {result && (
          <p className="hint" role="status">
            {busy
              ? 'Searching…'
              : `${result.matches.length}${result.truncated ? '+' : ''} results in ${groups.length} files`}
          </p>
        )}
      </div>
      <LongList
        className="pane-list"
        rows={rows}
        idOf={idOf}
        draw={row => ('match' in row ? <Match match={row.match} api={api} /> : <FoundFile {...row} />)}
      />
    </>
  )
}

/** A file, or one of its lines, one below the other. */
type ResultRow =
  | { readonly id: string; readonly path: string; readonly count: number }
  | { readonly id: string; readonly match: SearchMatch }

const idOf = ({ id }: ResultRow) => id

function rowsOf([path, matches]: readonly [string, readonly SearchMatch[]]): readonly ResultRow[] {
  const shown = matches.slice(0, MAX_SHOWN).map(match => ({ id: `${path}\n${match.line}`, match }))
  return [{ id: path, path, count: matches.length }, ...shown]
}

function FoundFile({ path, count }: { readonly path: string; readonly count: number }) {
  return (
    <h3 className="found-file">
      <FileGlyph name={path} />
      <FileName path={path} />
      <span className="count">{count}</span>
    </h3>
  )
}

function Match({ match, api }: { readonly match: SearchMatch; readonly api: WorkbenchApi }) {
  return (
    <button
      type="button"
      className="row match"
      title={match.text.trim()}
      onClick={() => ignoreFailure(api.open(match.path, match.line))}
    >
      <span className="count">{match.line}</span>
      <MatchedLine match={match} />
    </button>
  )
}

/** In a narrow panel what stands before the match gives way, so that the match itself can be seen. */
function MatchedLine({ match: { text, col } }: { readonly match: SearchMatch }) {
  // Of a very long line only a part came.
  const at = col <= text.length ? col - 1 : 0
  const before = text.slice(0, at).trimStart()
  const rest = text.slice(at).trimEnd()
  return (
    <span className="grow matched-line">
      {before && (
        <span>
          <span>{before}</span>
        </span>
      )}
      <span className="grow">{before ? rest : rest.trimStart()}</span>
    </span>
  )
}

/** The files in the order of their first match. */
function groupByFile(
  matches: readonly SearchMatch[],
): readonly (readonly [string, readonly SearchMatch[]])[] {
  const groups = new Map<string, SearchMatch[]>()
  for (const match of matches) {
    const group = groups.get(match.path)
    if (group) group.push(match)
    else groups.set(match.path, [match])
  }
  return [...groups]
}

interface Search {
  readonly result: SearchResult | null
  readonly busy: boolean
  readonly error: string | null
}

/** The latest search, a moment after the last change. An answer that comes after a newer one is of no use. */
function useSearch(query: string, regex: boolean, caseSensitive: boolean): Search {
  const [search, setSearch] = useState<Search>({ result: null, busy: false, error: null })
  const sent = useRef(0)
  const shown = useRef(0)
  useEffect(() => {
    if (!query.trim()) {
      shown.current = sent.current
      setSearch(now => ({ ...now, result: null, busy: false }))
      return
    }
    const timer = setTimeout(async () => {
      sent.current += 1
      const turn = sent.current
      setSearch(now => ({ ...now, busy: true, error: null }))
      const answer = await velmora.code('search', { query, regex, caseSensitive }).then(
        result => ({ result }),
        (failure: unknown) => ({ error: thrownMessage(failure) }),
      )
      if (turn <= shown.current) return
      shown.current = turn
      setSearch(now => ({ ...now, ...answer, busy: turn !== sent.current }))
    }, DELAY_MS)
    return () => clearTimeout(timer)
  }, [query, regex, caseSensitive])
  return search
}

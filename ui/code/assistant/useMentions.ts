import { useEffect, useEffectEvent, useRef, useState } from 'react'

const MENTION = /(?:^|\s)@([\w./-]*)$/
const MAX_SUGGESTIONS = 8

export interface Mentions {
  /** Paths that fit what stands behind the "@" at the end of the text. */
  readonly suggestions: readonly string[]
  /** Gives the text without the mention that was being written. */
  readonly close: () => string
}

/** Files that the user adds to a question by writing "@" and a part of their path. */
export function useMentions(text: string): Mentions {
  const [query, setQuery] = useState<string | null>(null)
  const [files, setFiles] = useState<readonly string[]>([])
  const reading = useRef(false)

  const readFiles = async () => {
    if (reading.current || files.length > 0) return
    reading.current = true
    try {
      setFiles((await velmora.code('files')).files)
    } catch {
      // There is nothing to suggest then.
    }
    reading.current = false
  }
  const look = useEffectEvent((written: string) => {
    const found = MENTION.exec(written)?.[1] ?? null
    setQuery(found)
    if (found !== null) void readFiles()
  })
  // After every change, also the one that sends it.
  useEffect(() => look(text), [text])
  const wanted = query?.toLowerCase()
  const suggestions =
    wanted === undefined
      ? []
      : files.filter(path => path.toLowerCase().includes(wanted)).slice(0, MAX_SUGGESTIONS)
  return {
    suggestions,
    close() {
      setQuery(null)
      return query === null ? text : text.slice(0, text.length - query.length - 1)
    },
  }
}

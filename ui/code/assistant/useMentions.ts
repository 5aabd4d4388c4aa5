import { useEffect, useRef, useState } from 'react'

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
  const [files, setFiles] = useState<readonly string[]>([])
  /** The text at whose end the user wants no file. */
  const [closed, setClosed] = useState<string>()
  const reading = useRef(false)
  const query = text === closed ? undefined : MENTION.exec(text)?.[1]
  const isMentioning = query !== undefined

  useEffect(() => {
    if (!isMentioning || reading.current) return
    reading.current = true
    velmora
      .code('files')
      .then(list => setFiles(list.files))
      // There is nothing to suggest then.
      .catch(() => {})
      .finally(() => {
        reading.current = false
      })
  }, [isMentioning])

  const wanted = query?.toLowerCase()
  const suggestions =
    wanted === undefined
      ? []
      : files.filter(path => path.toLowerCase().includes(wanted)).slice(0, MAX_SUGGESTIONS)
  return {
    suggestions,
    close() {
      setClosed(text)
      return query === undefined ? text : text.slice(0, text.length - query.length - 1)
    },
  }
}

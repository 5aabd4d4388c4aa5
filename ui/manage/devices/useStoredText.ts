import { useState } from 'react'

/** The text of a field for a stored value: what the user types stays until the stored value itself changes. */
export function useStoredText(stored: string): readonly [string, (text: string) => void] {
  const [text, setText] = useState(stored)
  const [known, setKnown] = useState(stored)
  if (known !== stored) {
    setKnown(stored)
    setText(stored)
  }
  return [text, setText]
}

import { useCallback, useEffect, useRef } from 'react'

/** Tells whether the user is still on the page of this component, for what a request of it does in the end. */
export function useIsHere(): () => boolean {
  const isHere = useRef(true)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return useCallback(() => isHere.current, [])
}

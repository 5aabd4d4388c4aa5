import { useState } from 'react'
import { type Action, useAction } from '../store/useAction.ts'

/** An action that is done once: after a success it stays busy until the main process takes its card away. */
export function useDecision(): Action {
  const { busy, error, act } = useAction()
  const [done, setDone] = useState(false)
  const decide = (run: () => unknown) =>
    act(async () => {
      await run()
      setDone(true)
    })
  return { busy: busy || done, error, act: decide }
}

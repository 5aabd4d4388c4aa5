import { type Action, useAction } from '../store/useAction.ts'

/** An action that is done once: after a success it stays busy until the main process's event takes the card away. */
export function useDecision(): Action {
  const { act, ...action } = useAction()
  const decide = (run: () => unknown) =>
    act(async () => {
      await run()
      await new Promise(() => {})
    })
  return { ...action, act: decide }
}

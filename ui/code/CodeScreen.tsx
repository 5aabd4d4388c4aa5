import './code.css'
import { Suspense, useEffect, useState } from 'react'
import type { CodeState } from '../../src/shared/bridge/index.ts'
import { lazyScreen } from '../app/lazyScreen.tsx'
import type { ScreenProps } from '../app/ScreenProps.ts'
import { thrownMessage } from '../text/index.ts'
import { CodeWelcome } from './CodeWelcome.tsx'

/** The editor is by far the largest part of the interface, so only who opens a project fetches it. */
const CodeWorkbench = lazyScreen(async () => (await import('./workbench/CodeWorkbench.tsx')).CodeWorkbench, {
  ahead: false,
})

/** The code workspace: the open project, or the ways to open one. */
export function CodeScreen({ visible = true }: ScreenProps) {
  const [state, setState] = useState<CodeState | null>(null)
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    velmora.code('state').then(setState, failure => setError(thrownMessage(failure)))
  }, [])
  const opening = (
    <div className="empty">
      <h1>Code</h1>
      <p role="status">{error ?? 'Opening Code…'}</p>
    </div>
  )
  if (!state) return opening
  if (state.root === null) return <CodeWelcome state={state} onState={setState} />
  return (
    <Suspense fallback={opening}>
      <CodeWorkbench key={state.root} folder={state} onState={setState} visible={visible} />
    </Suspense>
  )
}

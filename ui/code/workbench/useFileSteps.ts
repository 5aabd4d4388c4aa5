import { useEffect, useRef } from 'react'
import type { EditorTabs } from '../files/EditorTabs.ts'

interface FileSteps {
  /** To the tab beside the one that shows. */
  readonly beside: (by: 1 | -1) => void
  /** To the file used before it, and on to earlier ones as long as Ctrl is held. */
  readonly recent: (by: 1 | -1) => void
}

/** Goes from one open file to another without the mouse. */
export function useFileSteps(tabs: EditorTabs, activate: (path: string) => void): FileSteps {
  /** The latest first. It stands still during a walk through it. */
  const used = useRef<readonly string[]>([])
  const isWalking = useRef(false)
  useEffect(() => {
    const note = () => {
      const { active } = tabs.getTabs()
      if (active === null || isWalking.current || active === used.current[0]) return
      used.current = [active, ...used.current.filter(path => path !== active)]
    }
    const arrive = ({ key }: KeyboardEvent) => {
      if (key !== 'Control') return
      isWalking.current = false
      note()
    }
    note()
    window.addEventListener('keyup', arrive)
    const off = tabs.subscribe(note)
    return () => {
      window.removeEventListener('keyup', arrive)
      off()
    }
  }, [tabs])

  const step = (paths: readonly string[], by: 1 | -1) => {
    const from = paths.indexOf(tabs.getTabs().active ?? '')
    const next = paths.at((from + by) % paths.length)
    if (next !== undefined) activate(next)
  }
  const openPaths = () => tabs.getTabs().tabs.map(({ path }) => path)
  return {
    beside: by => step(openPaths(), by),
    recent(by) {
      const open = openPaths()
      isWalking.current = true
      step([...new Set([...used.current.filter(path => open.includes(path)), ...open])], by)
    },
  }
}

import { useCallback, useState } from 'react'
import { keepChoice, readChoice } from '../../store/pageStorage.ts'

const KEY = 'velmora.rail.collapsed'

/** Whether the rail shows only icons, and a toggle that is remembered on this computer. */
export function useRailCollapsed(): readonly [collapsed: boolean, toggle: () => void] {
  const [collapsed, setCollapsed] = useState(() => readChoice(KEY) === '1')
  const toggle = useCallback(() => {
    keepChoice(KEY, collapsed ? '0' : '1')
    setCollapsed(!collapsed)
  }, [collapsed])
  return [collapsed, toggle]
}

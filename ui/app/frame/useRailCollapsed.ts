import { useCallback, useState } from 'react'

const KEY = 'velmora.rail.collapsed'

/** Whether the rail shows only icons, and a toggle that is remembered on this computer. */
export function useRailCollapsed(): readonly [collapsed: boolean, toggle: () => void] {
  const [collapsed, setCollapsed] = useState(read)
  const toggle = useCallback(() => {
    write(!collapsed)
    setCollapsed(!collapsed)
  }, [collapsed])
  return [collapsed, toggle]
}

function read(): boolean {
  try {
    return localStorage.getItem(KEY) === '1'
  } catch {
    return false
  }
}

function write(collapsed: boolean): void {
  try {
    localStorage.setItem(KEY, collapsed ? '1' : '0')
  } catch {
    // Without storage the choice holds until the page closes.
  }
}

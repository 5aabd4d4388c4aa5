import { useCallback, useEffect, useState } from 'react'
import { keepChoice, readChoice } from '../../store/pageStorage.ts'

const KEY = 'velmora.rail.collapsed'

/** Only a page that is zoomed in is so narrow: beside the whole rail, its view would be cut off. */
const TOO_NARROW = matchMedia('(width < 760px)')

/** Whether the rail shows only icons, and a toggle that is remembered on this computer. */
export function useRailCollapsed(): readonly [collapsed: boolean, toggle: () => void] {
  const [collapsed, setCollapsed] = useState(isCollapsed)
  useEffect(() => {
    const follow = () => setCollapsed(isCollapsed())
    TOO_NARROW.addEventListener('change', follow)
    return () => TOO_NARROW.removeEventListener('change', follow)
  }, [])
  const toggle = useCallback(() => {
    keepChoice(KEY, collapsed ? '0' : '1')
    setCollapsed(!collapsed)
  }, [collapsed])
  return [collapsed, toggle]
}

function isCollapsed(): boolean {
  return TOO_NARROW.matches || readChoice(KEY) === '1'
}

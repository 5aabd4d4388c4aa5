import { useEffect, useRef, useState } from 'react'
import type { PluginView } from '../../../src/shared/bridge/index.ts'
import { keepChoice, readChoice } from '../../store/pageStorage.ts'

const COMPLETE_KEY = 'velmora.code.complete'

/** The completion switch. `isOn` always tells how it stands now, also to an editor that was made earlier. */
export function useCompletionSwitch() {
  const [on, setOn] = useState(() => readChoice(COMPLETE_KEY) !== '0')
  const now = useRef(on)
  return {
    on,
    isOn: () => now.current,
    toggle() {
      now.current = !on
      setOn(!on)
      keepChoice(COMPLETE_KEY, on ? '0' : '1')
    },
  }
}

/** The plug-ins, and a setter for the lists that changing them answers. */
export function usePlugins() {
  const [plugins, setPlugins] = useState<readonly PluginView[]>([])
  useEffect(() => {
    velmora.code('plugins').then(setPlugins, () => {})
  }, [])
  return [plugins, setPlugins] as const
}

/** A text that goes by itself. */
export function usePassingNotice() {
  const [notice, setNotice] = useState<{ readonly text: string } | null>(null)
  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(null), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [notice])
  return [notice?.text ?? null, (text: string) => setNotice({ text })] as const
}

const NOTICE_MS = 3200

import { useEffect, useState } from 'react'
import type { PairingStart, RemoteStatus } from '../../../src/shared/bridge/index.ts'

/** The pairing code that this page has asked for, until it was answered, ran out or was taken back. */
export function usePairing({ pairing }: RemoteStatus) {
  const [code, setCode] = useState<PairingStart | null>(null)
  const [answered, setAnswered] = useState(false)
  /** The status knows of this code. An older status, of a code before it, says nothing about this one. */
  const [known, setKnown] = useState(false)

  useEffect(() => {
    if (!code) return
    if (pairing?.expiresAt === code.expiresAt) setKnown(true)
    else if (known) {
      setCode(null)
      setAnswered(pairing === null)
    }
  }, [code, known, pairing])

  return {
    code,
    answered,
    async start() {
      setAnswered(false)
      setKnown(false)
      setCode(await velmora.startPairing())
    },
    dismiss() {
      setCode(null)
      velmora.cancelPairing().catch(() => {})
    },
  }
}

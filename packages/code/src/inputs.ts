import { str } from '@velmora/ground/validate'

// The checks that several operations share. The project itself then confines the paths.

export function relPath(value: unknown, name = 'The path'): string {
  return str(value, name, { min: 0, max: 1_000, trim: false })
}

export function runIdOf(value: unknown): string {
  const patternHint = 'That is not a command id.'
  return str(value, 'The command', { max: 40, pattern: /^run_[0-9a-f]{12}$/, patternHint })
}

export function chatIdOf(value: unknown): string {
  const patternHint = 'That is not a request id.'
  return str(value, 'The request', { max: 40, pattern: /^cc_[0-9a-f]{16}$/, patternHint })
}

export function modelKey(value: unknown): string {
  return str(value, 'The model', { max: 160 })
}

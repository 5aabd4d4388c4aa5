import { isRecord } from '../types/json.ts'
import type { ToolInput } from './contract.ts'

// Readers for inputs that have passed their tool's schema. A member that was left out reads as empty.

export function textIn(input: ToolInput, name: string): string {
  const value = input[name]
  return typeof value === 'string' ? value : ''
}

export function numberIn(input: ToolInput, name: string): number | undefined {
  const value = input[name]
  return typeof value === 'number' ? value : undefined
}

export function textsIn(input: ToolInput, name: string): string[] {
  return listIn(input, name).filter(item => typeof item === 'string')
}

export function recordsIn(input: ToolInput, name: string): ToolInput[] {
  return listIn(input, name).filter(isRecord)
}

function listIn(input: ToolInput, name: string): readonly unknown[] {
  const value = input[name]
  return Array.isArray(value) ? value : []
}

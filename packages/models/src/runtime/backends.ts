import type { Backend } from '../types/index.ts'

/** From the fastest to the one that runs anywhere. */
export const FALLBACK_ORDER: readonly Backend[] = ['metal', 'cuda', 'vulkan', 'cpu']

/** What must not be chosen when this one is to be used. */
export function fasterThan(backend: Backend): readonly Backend[] {
  return FALLBACK_ORDER.slice(0, FALLBACK_ORDER.indexOf(backend))
}

/** What is left out once this one failed. */
export function upTo(backend: Backend): readonly Backend[] {
  return [...fasterThan(backend), backend]
}

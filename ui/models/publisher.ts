import type { ModelView } from '../../src/shared/bridge/index.ts'

/** Whose logo stands for a model; `PublisherLogo` has the pictures. */
export type Maker = 'velmora' | 'qwen' | 'gemma' | 'ibm' | 'mistral' | 'openai' | 'liquid'

const MAKERS: readonly (readonly [idPrefix: string, maker: Maker])[] = [
  ['qwen', 'qwen'],
  ['gemma', 'gemma'],
  ['granite', 'ibm'],
  ['ministral', 'mistral'],
  ['mistral', 'mistral'],
  ['devstral', 'mistral'],
  ['gpt-oss', 'openai'],
  ['lfm', 'liquid'],
]

/** None when there is no logo for the model. */
export function makerKey({ id, builtIn }: Pick<ModelView, 'id' | 'builtIn'>): Maker | null {
  if (builtIn) return 'velmora'
  return MAKERS.find(([prefix]) => id.startsWith(prefix))?.[1] ?? null
}

/** The letters that stand for a model without a logo: "Q3.6" for the family Qwen3.6. */
export function monogram({ family, name, builtIn }: Pick<ModelView, 'family' | 'name' | 'builtIn'>): string {
  if (builtIn) return 'V'
  const first = family
    .replace(/[^A-Za-z0-9 .-]/g, '')
    .split(/[\s-]+/)
    .find(Boolean)
  const [letter = '?'] = first ?? name
  const [number = ''] = first?.match(/\d+(?:\.\d+)?/) ?? []
  return letter.toUpperCase() + number
}

/** Without the note that says who packaged the files. */
export function publisherName({ publisher }: Pick<ModelView, 'publisher'>): string {
  return publisher.replace(/\s*\((?:GGUFs?|quantized|quants?) by [^)]*\)/gi, '').trim()
}

/** Which of eight backgrounds a model has: 0 is the own model's. */
export function artSlot({ family, builtIn }: Pick<ModelView, 'family' | 'builtIn'>): number {
  if (builtIn) return 0
  let hash = 0
  for (const character of family) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0
  return 1 + (hash % 7)
}

import type { Catalog } from '../src/types/catalog.ts'

declare const content: Omit<Catalog, 'runtime'>
export default content

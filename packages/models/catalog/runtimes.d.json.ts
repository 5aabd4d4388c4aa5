import type { Catalog } from '../src/types/catalog.ts'

declare const content: Pick<Catalog, 'runtime'>
export default content

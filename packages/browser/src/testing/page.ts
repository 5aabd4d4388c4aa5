import { type PageReading, readingOf } from '../session/PageReading.ts'

/** A page of a document, at an address. */
export function page(outline: string, address = '/', document = 'one'): PageReading {
  return { ...readingOf(outline), address, document }
}

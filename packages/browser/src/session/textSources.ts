import type { ServerFrame, ServerPage, ServerRequest } from './inPage.ts'

/** Where texts of a page come from. All are in comparable form, as `piecesOf` gives them. */
export interface TextSources {
  /** The site told them to this page, and would again. */
  readonly told: readonly string[]
  /** Words that stand in the ids of things that it told: "car" in "alias.0.car.limit". */
  readonly named: readonly string[]
  /** The site's pages have written them down in the browser. */
  readonly kept: readonly string[]
}

/** The texts that an outline shows. */
export function textsShown(outline: string): readonly string[] {
  const shown = outline.matchAll(/ "((?:[^"\\]|\\.)*)"|: (\S.*)$/gm)
  return [...new Set([...shown].flatMap(([, name, text]) => piecesOf(name ?? text ?? '')))]
}

/**
 * The texts in what a page shows, gets or writes down, whatever signs part them there. Also runs in the page and in the automation
 * server, and gets there as its own source text.
 */
export function piecesOf(source: string): readonly string[] {
  return source
    .replace(/\\+u([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    .split(/\\*"|\\+[nrt]|[\n\r\t]|<[^<>]*>/)
    .map(piece => piece.replace(/(?:&#?\w+;|[^\p{L}\p{M}\p{N}_-])+/gu, ' ').trim())
    .filter(text => text.length > 1)
    .map(text => text.toLowerCase())
}

/** Runs in the automation server. What it runs in the frames is given to it as a function that has no other around it. */
export async function findSources(
  page: Pick<ServerPage, 'requests' | 'received' | 'heard' | 'frames'>,
  texts: readonly string[],
  read: typeof piecesOf,
  findKept: (texts: readonly string[]) => readonly string[],
): Promise<TextSources> {
  // A page that asks its site every second for a month would hold ever more. The latest answers are still there to be read.
  if ((page.heard?.texts.size ?? 0) > 200_000) delete page.heard
  page.heard ??= { requests: new WeakSet(), texts: new Set(), words: new Set() }
  const { heard } = page
  const note = (source: string) => {
    for (const text of read(source)) heard.texts.add(text)
    for (const [, id = ''] of source.matchAll(/"([\w-]+(?:\.[\w-]+)+)\\*"/g))
      for (const word of id.split('.')) heard.words.add(word.toLowerCase())
  }
  const hear = async (request: ServerRequest) => {
    const isAsked = /^(?:document|fetch|xhr)$/.test(request.resourceType())
    if (!isAsked || heard.requests.has(request) || request.timing().responseEnd < 0) return
    heard.requests.add(request)
    const answer = request.existingResponse()
    // Films and the like come so, too.
    if (!answer || !/text|json|xml/.test(answer.headers()['content-type'] ?? '')) return
    note(await answer.text())
  }
  await Promise.allSettled((await page.requests()).map(hear))
  for (const message of page.received?.splice(0) ?? []) note(message)
  const keptIn = (frame: ServerFrame) => frame.evaluate(findKept, texts).catch(() => [])
  const kept = await Promise.all(page.frames().map(keptIn))
  return {
    told: texts.filter(text => heard.texts.has(text)),
    named: texts.filter(text => heard.words.has(text)),
    kept: kept.flat(),
  }
}

declare const localStorage: Readonly<Record<string, string>>
declare const sessionStorage: Readonly<Record<string, string>>

/** Which of the texts stand in what the site's pages have written down. Runs in the page. */
export function keptAmong(texts: readonly string[], read: typeof piecesOf): readonly string[] {
  const written = [localStorage, sessionStorage].flatMap(storage => Object.values(storage))
  const kept = new Set(written.flatMap(read))
  return texts.filter(text => kept.has(text))
}

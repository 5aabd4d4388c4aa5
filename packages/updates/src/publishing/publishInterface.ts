import { createHash } from 'node:crypto'
import { cp, readdir, readFile } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { parseRecord } from '@velmora/ground'
import {
  type BundleFile,
  isSafeUiPath,
  type UiBundle,
  verifyUiBundleManifest,
} from '../interface/bundleManifest.ts'
import { announce, announcement, type Publication } from './Publication.ts'
import { signManifest } from './SigningKey.ts'

/** What the application has of its own: which build it is, and the licences of its fonts and icons. */
const STAYS = /^(?:ui-build\.json|licences\/.*)$/

/** Publishes the interface that was built into a folder. Gives its build number. */
export async function publishInterface(pages: string, publication: Publication): Promise<number> {
  const { out, origin, channel, key } = publication
  const { build, bridge } = parseRecord(await readFile(join(pages, 'ui-build.json'), 'utf8')) ?? {}
  if (typeof build !== 'number' || typeof bridge !== 'number')
    throw new Error(`${pages} does not say which build it is. Build Velmora again.`)
  const files = await filesIn(pages)
  const wrong = files.find(({ path }) => !isSafeUiPath(path))
  if (wrong) throw new Error(`Velmora would not take ${wrong.path} from the download host.`)
  const folder = `ui/${build}`
  const body: UiBundle = {
    v: 1,
    product: 'velmora-desktop-ui',
    channel,
    build,
    bridge,
    publishedAt: new Date().toISOString(),
    base: `${origin}/${folder}/`,
    files,
  }
  const manifest = await signManifest('ui-bundle', body, key)
  const news = await announcement(
    `ui/channels/${channel}.json`,
    manifest,
    publication,
    verifyUiBundleManifest,
  )
  for (const { path } of files) await cp(join(pages, path), join(out, folder, path))
  await announce(news, publication)
  return build
}

async function filesIn(folder: string): Promise<readonly BundleFile[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const paths = entries
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .filter(path => !STAYS.test(path))
    .sort()
  return Promise.all(
    paths.map(async path => {
      const content = await readFile(join(folder, path))
      return { path, sha256: createHash('sha256').update(content).digest('hex'), size: content.length }
    }),
  )
}

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const PACKAGE = /^.*[\\/]node_modules[\\/](?:@[^\\/]+[\\/])?[^\\/]+/

/** A part of a build: puts the licence texts of all packages in the bundle into one file beside it. */
export function licences(fileName) {
  return {
    name: 'licences',
    generateBundle(_, bundle) {
      const modules = Object.values(bundle).flatMap(part => (part.type === 'chunk' ? part.moduleIds : []))
      const folders = new Set(modules.flatMap(id => PACKAGE.exec(id)?.[0] ?? []))
      const texts = new Set([...folders].filter(folder => !folder.startsWith('\0')).map(licenceOf))
      this.emitFile({ type: 'asset', fileName, source: [...texts].sort().join('\n\n') })
    },
  }
}

function licenceOf(folder) {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const files = readdirSync(folder).filter(file => /^(?:licen[cs]e|copying|notice)(?!.*\.js$)/i.test(file))
  const texts = files.map(file => readFileSync(join(folder, file), 'utf8').trim())
  const terms =
    texts.length > 0 ? texts : [`Licence: ${[license?.type ?? license ?? 'see its source'].join(' or ')}`]
  return `==== ${name} ${version} ====\n\n${terms.join('\n\n')}`
}

import { folderOf, nameOf } from './paths.ts'

/** A file's name, and then its folder, which gives way where there is little room. */
export function FileName({ path }: { readonly path: string }) {
  return (
    <span className="file-name grow" title={path}>
      <span>{nameOf(path)}</span>
      <span className="hint">{folderOf(path)}</span>
    </span>
  )
}

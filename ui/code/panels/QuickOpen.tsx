import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useState } from 'react'
import type { FileList } from '../../../src/shared/bridge/index.ts'
import { PaletteField } from '../../app/palette/PaletteField.tsx'
import { ModalDialog } from '../../kit/index.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { folderOf, nameOf } from '../files/paths.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import { placeIn, rankFiles } from './rankFiles.ts'

interface Props {
  readonly onClose: () => void
  /** Opens the file, at a line if one was asked for, and closes the dialog once it is open. */
  readonly onOpen: (path: string, line?: number) => Promise<void>
}

const LIST_ID = 'go-to-file'
const optionId = (index: number) => `${LIST_ID}-${index}`

/** Every file of the project, found by a part of its name. */
export function QuickOpen({ onClose, onOpen }: Props) {
  const [listed] = useState(listFiles)
  const [{ files, truncated: isPart }, setList] = useState<Partial<FileList>>({})
  const [query, setQuery] = useState('')
  const [index, setIndex] = useState(0)
  const searched = useDeferredValue(query)
  const results = useMemo(() => rankFiles(files ?? [], placeIn(searched).name), [files, searched])

  useEffect(() => {
    void listed.then(setList)
  }, [listed])
  useEffect(() => {
    document.getElementById(optionId(index))?.scrollIntoView({ block: 'nearest' })
  }, [index])

  /** What is shown may still lag behind what was typed. */
  const openChosen = async () => {
    const { name, line } = placeIn(query)
    const path = rankFiles((await listed).files, name)[index]
    if (path !== undefined) await onOpen(path, line)
  }
  const press = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown') setIndex(Math.min(index + 1, Math.max(0, results.length - 1)))
    else if (event.key === 'ArrowUp') setIndex(Math.max(0, index - 1))
    else if (event.key === 'Enter') ignoreFailure(openChosen())
    else return
    event.preventDefault()
  }
  return (
    <ModalDialog label="Go to file" className="palette" onClose={onClose}>
      <PaletteField
        label="Search files by name"
        placeholder="Search files by name"
        listId={LIST_ID}
        activeId={results.length > 0 ? optionId(index) : undefined}
        value={query}
        onChange={typed => {
          setQuery(typed)
          setIndex(0)
        }}
        onKeyDown={press}
      />
      {files && results.length === 0 && (
        <p className="palette-nothing">
          No file matches{isPart && ' among the first of this very large project'}.
        </p>
      )}
      {results.length > 0 && (
        <div id={LIST_ID} className="palette-list" role="listbox" aria-label="Files">
          {results.map((path, at) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the keys
            <div
              key={path}
              id={optionId(at)}
              className="row"
              role="option"
              tabIndex={-1}
              aria-selected={at === index}
              onMouseMove={() => setIndex(at)}
              onClick={() => ignoreFailure(onOpen(path, placeIn(query).line))}
            >
              <FileGlyph name={path} />
              <span>{nameOf(path)}</span>
              <span className="palette-aside grow">{folderOf(path)}</span>
            </div>
          ))}
        </div>
      )}
    </ModalDialog>
  )
}

function listFiles(): Promise<FileList> {
  return velmora.code('files').catch(() => ({ files: [], truncated: false }))
}

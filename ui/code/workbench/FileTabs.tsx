import { Fragment, useRef, useSyncExternalStore } from 'react'
import { Icon, StatusDot } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { countReviewed } from '../editor/lineCounts.ts'
import { DiffCount } from '../files/DiffCount.tsx'
import type { EditorTab, EditorTabs, OpenTabs } from '../files/EditorTabs.ts'
import { FileGlyph } from '../files/FileGlyph.tsx'
import { nameOf } from '../files/paths.ts'
import { useTabInSight } from '../useTabInSight.ts'

interface Props {
  readonly open: OpenTabs
  readonly onActivate: (path: string) => void
  readonly onClose: (path: string) => void
}

export function FileTabs({ open: { tabs, active }, onActivate, onClose }: Props) {
  const strip = useRef<HTMLDivElement>(null)
  useTabInSight(strip, '[data-active]', active)
  return (
    <nav ref={strip} className="file-tabs" aria-label="Open files">
      {tabs.map(tab => (
        <FileTab
          key={tab.path}
          tab={tab}
          active={tab.path === active}
          onActivate={() => onActivate(tab.path)}
          onClose={() => onClose(tab.path)}
        />
      ))}
    </nav>
  )
}

interface FileTabProps {
  readonly tab: EditorTab
  readonly active: boolean
  readonly onActivate: () => void
  readonly onClose: () => void
}

function FileTab({ tab: { path, dirty, review }, active, onActivate, onClose }: FileTabProps) {
  return (
    <span
      className="file-tab"
      data-active={active || undefined}
      data-dirty={dirty || undefined}
      onAuxClick={event => event.button === 1 && onClose()}
    >
      <button
        type="button"
        className="tab"
        title={path}
        aria-current={active || undefined}
        onClick={onActivate}
      >
        <FileGlyph name={path} />
        {nameOf(path)}
        {review !== null && <span className="tab-review">review</span>}
      </button>
      <button
        type="button"
        className="tab-close"
        aria-label={`Close ${path}`}
        title={dirty ? 'Unsaved changes' : 'Close'}
        onClick={onClose}
      >
        {dirty && <i />}
        <Icon name="x" size={13} />
      </button>
    </span>
  )
}

export function Breadcrumbs({ path }: { readonly path: string }) {
  const folders = path.split('/')
  const name = folders.pop()
  return (
    <p className="crumbs">
      {folders.map((folder, index) => (
        <Fragment key={index}>
          <span>{folder}</span>
          <Icon name="chevron-right" size={12} />
        </Fragment>
      ))}
      <b>{name}</b>
    </p>
  )
}

/** What is typed here isn't saved, and the file on the disk is another by now. */
export function ChangedBar({ onCompare }: { readonly onCompare: () => void }) {
  return (
    <div className="review-bar" role="status">
      <StatusDot tone="attention" lit />
      <p>Something else has changed this file since you opened it.</p>
      <div className="actions">
        <button type="button" className="button small" onClick={onCompare}>
          Keep both
        </button>
      </div>
    </div>
  )
}

/** Only here is its text left, unless it is in another branch. */
export function GoneBar() {
  return (
    <div className="review-bar" role="status">
      <StatusDot tone="attention" lit />
      <p>This file is no longer in the project. Save it to bring it back, or close it.</p>
    </div>
  )
}

/** Until the file is saved, whichever shows: what is typed in it is nowhere but here. */
export function ProblemBar({
  problem,
  onRetry,
}: {
  readonly problem: string
  readonly onRetry: () => Promise<unknown>
}) {
  const { busy, act } = useAction()
  return (
    <div className="review-bar" role="alert">
      <StatusDot tone="danger" lit />
      <p>{problem}</p>
      <div className="actions">
        <button type="button" className="button small" disabled={busy} onClick={() => act(onRetry)}>
          Save again
        </button>
      </div>
    </div>
  )
}

interface ReviewBarProps {
  readonly tabs: EditorTabs
  readonly label: string
  readonly onAccept: () => void
  readonly onReject: () => void
}

export function ReviewBar({ tabs, label, onAccept, onReject }: ReviewBarProps) {
  const state = useSyncExternalStore(tabs.subscribe, () => tabs.active?.state)
  return (
    <div className="review-bar" role="status">
      <StatusDot tone="attention" lit />
      <p>
        <b>Review:</b> {label}
        {state && (
          <>
            {' ('}
            <DiffCount {...countReviewed(state)} />)
          </>
        )}
        . Accept or undo each change in the margin, then save.
      </p>
      <div className="actions">
        <button type="button" className="button small" onClick={onReject}>
          Reject all
        </button>
        <button type="button" className="button small primary" onClick={onAccept}>
          Accept all and save
        </button>
      </div>
    </div>
  )
}

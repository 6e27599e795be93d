import { ResizablePanel, type ResizablePanelProps } from './ResizablePanel'

interface NotesSplitProps extends Omit<ResizablePanelProps, 'fixedLayout'> {
  /** From `notesSideBySide`. */
  sideBySide: boolean
  /** While stacked, the bottom pane takes only the height of what it shows. */
  collapsed?: boolean
}

const COLUMNS = 'grid-cols-[minmax(0,1fr)_clamp(560px,40%,760px)] grid-rows-[minmax(0,1fr)] gap-5'
const COLLAPSED = 'grid-rows-[minmax(0,1fr)_auto] gap-3'

/** The notes (`top`) above or beside the transcript. The editor keeps its cursor and its Undo when that changes. */
export function NotesSplit({ sideBySide, collapsed = false, ...props }: NotesSplitProps) {
  const stacked = collapsed ? COLLAPSED : undefined
  return <ResizablePanel {...props} fixedLayout={sideBySide ? COLUMNS : stacked} />
}

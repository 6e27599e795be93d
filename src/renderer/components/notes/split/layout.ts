/** In pixels of the page's own width. */
const NOTES_SIDE_BY_SIDE_FROM = 1600

export function notesSideBySide(pageWidth: number): boolean {
  return pageWidth >= NOTES_SIDE_BY_SIDE_FROM
}

/** Beside the notes, the transcript is always open. */
export function transcriptPanelCollapsed(collapsed: boolean, sideBySide: boolean): boolean {
  return collapsed && !sideBySide
}

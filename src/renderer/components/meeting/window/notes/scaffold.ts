import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import type { SelectedTemplate } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { buildScaffold, smartMergeHeadings } from '@shared/notes/headings'

type Editor = Pick<NotesEditorHandle, 'getMarkdown' | 'setMarkdown'>

/** Untouched notes follow the template. Returns false when the person has typed, and so nothing was changed. */
export function applyScaffold(editor: Editor, template: SelectedTemplate | null): boolean {
  const { lastInjectedScaffold, setLastInjectedScaffold } = useMeetingStore.getState()
  const notes = editor.getMarkdown()
  const isUntouchedScaffold = notes === lastInjectedScaffold
  if (!template) {
    if (isUntouchedScaffold) editor.setMarkdown('')
    setLastInjectedScaffold(null)
    return true
  }

  const scaffold = buildScaffold(template.sections_json)
  if (!scaffold) return true
  if (notes.trim() && !isUntouchedScaffold) return false
  if (notes !== scaffold) editor.setMarkdown(scaffold)
  // As the editor writes it, which may escape a character of a heading.
  setLastInjectedScaffold(editor.getMarkdown())
  return true
}

export function mergeTemplateHeadings(editor: Editor, template: SelectedTemplate): void {
  const headings = template.sections_json.map(({ heading }) => heading)
  editor.setMarkdown(smartMergeHeadings(editor.getMarkdown(), headings))
}

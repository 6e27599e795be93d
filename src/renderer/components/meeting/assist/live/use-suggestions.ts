import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { readHelperModel, readScanContext } from '@renderer/meeting/ai/meeting-context'
import { SuggestionsService } from '@renderer/meeting/ai/suggestions-service'
import type { Suggestion } from '@shared/live-ai/suggestions'
import { type NotesNode, paragraph } from '@shared/notes/document'
import { collapseSpaces } from '@shared/summary/answer-text'
import { useEffect, useState } from 'react'

export type Suggestions = ReturnType<typeof useSuggestions>

/** They come only when the person asks, so that nothing moves beside the notes by itself. */
export function useSuggestions(editor: NotesEditorHandle) {
  const [list, setList] = useState<Suggestion[]>([])
  const [problem, setProblem] = useState<HelperProblem | null>(null)
  const [service] = useState(() => new SuggestionsService(readHelperModel, readScanContext, setList))
  useEffect(() => () => service.cancel(), [service])

  const [ask, isAsking] = useBusyAction(() => {
    setProblem(null)
    return service.scanNow((failure) => setProblem(failure.problem))
  })

  return {
    list,
    problem,
    ask,
    isAsking,
    accept(suggestion: Suggestion) {
      editor.insertAtEnd([blockOf(suggestion)])
      setList(list.filter((other) => other !== suggestion))
      editor.focus()
    },
    dismiss() {
      setList([])
      setProblem(null)
      editor.focus()
    },
  }
}

/** As a text node: a model wrote it, so it is never read as Markdown. */
function blockOf({ kind, text }: Suggestion): NotesNode {
  const line = paragraph(collapseSpaces(text))
  if (kind !== 'action') return line
  return { type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: false }, content: [line] }] }
}

/*
 * Draws the bar for finding and replacing text in the editor, with the replacement row shown just
 * in `replace` mode. The query and the replacement are local state, while the matches and the
 * current index come from the search state that the editor holds. An effect sends a changed query
 * there, and stepping and replacing work on the same state, so the counter and the buttons follow
 * it. Closing first ends the search, which gives the focus back to the editor, and then tells the
 * parent.
 */
import { Button } from '@renderer/components/ui/Button'
import { Input } from '@renderer/components/ui/Input'
import { useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import type { Editor } from '@tiptap/core'
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { notesWords } from '../../words'
import { selectedText } from '../enhance-selection'
import { endSearch, getFindState, replaceMatches, search, stepToMatch } from '../extensions/find'
import { useEditorValue } from '../use-editor-value'

export type FindMode = 'find' | 'replace'

interface FindReplaceBarProps {
  editor: Editor
  /** Each new request puts the focus into the field. */
  request: { mode: FindMode }
  onClose: () => void
}

export function FindReplaceBar({ editor, request, onClose }: FindReplaceBarProps) {
  const { t } = useT(notesWords)
  const field = useRef<HTMLInputElement>(null)
  // The selected text up to its first line break becomes the query: "Budget\nPlan" starts with
  // "Budget", an empty selection with an empty field. This runs at mount, so a later `request`
  // leaves the query as it is.
  const [query, setQuery] = useState(() => selectedText(editor).split('\n', 1)[0] ?? '')
  const [replacement, setReplacement] = useState('')
  const { matches, index } = useEditorValue(editor, getFindState)
  const isNothingFound = matches.length === 0

  // Without a third argument the search starts at the editor's selection. Stepping does not move
  // that selection, so a changed query counts from there again, not from the match last stepped
  // to.
  useEffect(() => search(editor, query), [editor, query])
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `request`
  useEffect(() => {
    field.current?.focus()
    // With the old query selected, the next typed letter replaces it.
    field.current?.select()
  }, [request])

  function close() {
    endSearch(editor)
    onClose()
  }

  // Handles keys for the whole bar, so Escape works from the fields and the buttons alike.
  // Stopping the event keeps it from handlers further up.
  function closeOnEscape(event: KeyboardEvent) {
    if (!isEscape(event.nativeEvent)) return
    event.preventDefault()
    event.stopPropagation()
    close()
  }

  // Other keys pass untouched, so typing goes on as usual. The event is handed on because Shift
  // turns the direction round in the find field.
  const onEnter = (run: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
    if (!isEnter(event.nativeEvent)) return
    event.preventDefault()
    run(event)
  }

  // `as const` keeps the steps as the literals -1 and 1, which `stepToMatch` demands.
  const steps = [
    { label: t('notesFindPrevious'), Icon: ChevronUp, step: -1 },
    { label: t('notesFindNext'), Icon: ChevronDown, step: 1 },
  ] as const
  return (
    <search
      className="mx-2 mb-1 grid shrink-0 grid-cols-[minmax(0,1fr)_auto] items-center gap-1.5 rounded-row bg-muted p-1.5"
      onKeyDown={closeOnEscape}
    >
      <Input
        ref={field}
        dir="auto"
        className="h-7"
        aria-label={t('notesFindField')}
        placeholder={t('notesFindField')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={onEnter((event) => stepToMatch(editor, event.shiftKey ? -1 : 1))}
      />
      <div className="flex items-center justify-end gap-0.5">
        <output className="min-w-19 px-1 text-center text-note text-tx2 tabular-nums">
          {query && isNothingFound && t('notesFindNothing')}
          {!isNothingFound && t('notesFindPosition', { position: index + 1, count: matches.length })}
        </output>
        {steps.map(({ label, Icon, step }) => (
          <Button
            key={step}
            variant="ghost"
            size="icon-sm"
            aria-label={label}
            disabled={isNothingFound}
            onClick={() => stepToMatch(editor, step)}
          >
            <Icon />
          </Button>
        ))}
        <Button variant="ghost" size="icon-sm" aria-label={t('notesFindClose')} onClick={close}>
          <X />
        </Button>
      </div>
      {request.mode === 'replace' && (
        <>
          <Input
            dir="auto"
            className="h-7"
            aria-label={t('notesReplaceField')}
            placeholder={t('notesReplaceField')}
            value={replacement}
            onChange={(event) => setReplacement(event.target.value)}
            onKeyDown={onEnter(() => replaceMatches(editor, replacement, false))}
          />
          <div className="flex gap-1.5 *:flex-auto">
            <Button size="sm" onClick={() => replaceMatches(editor, replacement, false)}>
              {t('notesReplace')}
            </Button>
            <Button size="sm" onClick={() => replaceMatches(editor, replacement, true)}>
              {t('notesReplaceAll')}
            </Button>
          </div>
        </>
      )}
    </search>
  )
}

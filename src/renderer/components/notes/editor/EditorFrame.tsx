import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import type { RefObject } from 'react'
import type { NotesEditorProps } from '../contract'
import { notesWords } from '../words'
import type { SaveStatus } from './autosave'
import { EditorControls } from './controls/EditorControls'
import type { NotesEditor } from './notes-editor'

interface EditorFrameProps extends NotesEditorProps {
  kind: 'own' | 'enhanced'
  surface: RefObject<HTMLDivElement | null>
  notes: NotesEditor | null
  saveStatus: SaveStatus
  readOnly?: boolean
  showsSaveStatus?: boolean
  hasTimeMargin?: boolean
}

/** The controls, and under them the element that the editor draws into. */
export function EditorFrame(props: EditorFrameProps) {
  const { kind, surface, notes, saveStatus, readOnly, showsSaveStatus, hasTimeMargin, className } = props
  const { t } = useT(notesWords)
  return (
    <div data-notes-editor={kind} className={cn('flex min-w-0 flex-col', className)}>
      {notes && !readOnly && (
        <EditorControls
          {...props}
          notes={notes}
          searchesElsewhere={kind === 'own'}
          status={
            showsSaveStatus && (
              <span className="px-1.5 text-note text-tx3">
                {saveStatus === 'saving' && t('notesSaving')}
                {saveStatus === 'saved' && t('notesSaved')}
              </span>
            )
          }
        />
      )}
      {saveStatus === 'failed' && (
        <div role="alert" className="mx-2 mb-1 flex items-center gap-3 rounded-control bg-warnbg px-3 py-2 text-small">
          <span className="flex-1">{t('notesSaveFailed')}</span>
          <Button variant="link" size="sm" onClick={() => notes?.flush()}>
            {t('notesSaveNow')}
          </Button>
        </div>
      )}
      <div ref={surface} className="notes-surface" data-time-margin={hasTimeMargin || undefined} />
    </div>
  )
}

import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { TemplatePicker } from '@renderer/components/notes/templates/TemplatePicker'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { SelectedTemplate } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'
import { X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { PageToast } from '../notices/PageToast'
import { SaveStatusBadge } from '../notices/SaveStatusBadge'
import { windowWords } from '../words'
import { applyScaffold, mergeTemplateHeadings } from './scaffold'

/** The notes' save status and their template. */
export function TemplateTools({ editor }: { editor: NotesEditorHandle | null }) {
  const selected = useMeetingStore((meeting) => meeting.selectedTemplate)
  const [notApplied, setNotApplied] = useState<SelectedTemplate | null>(null)

  // For a template that was picked before the editor had loaded.
  useEffect(() => void (editor && applyScaffold(editor, useMeetingStore.getState().selectedTemplate)), [editor])

  function select(template: SelectedTemplate | null): void {
    useMeetingStore.getState().setSelectedTemplate(template)
    setNotApplied(editor && !applyScaffold(editor, template) ? template : null)
    // The writing begins under the first heading.
    editor?.focus()
  }

  return (
    <>
      <SaveStatusBadge className="pe-1" />
      <TemplatePicker selected={selected} onSelect={select} />
      {editor && notApplied && (
        <BlueprintToast key={notApplied.name} editor={editor} template={notApplied} onEnd={() => setNotApplied(null)} />
      )}
    </>
  )
}

interface BlueprintToastProps {
  editor: NotesEditorHandle
  template: SelectedTemplate
  onEnd(): void
}

function BlueprintToast({ editor, template, onEnd }: BlueprintToastProps) {
  const { t } = useT(windowWords)
  const common = useT(commonWords)
  function dismiss(): void {
    onEnd()
    // The pressed button is gone, and the person goes on writing.
    editor.focus()
  }
  function apply(): void {
    mergeTemplateHeadings(editor, template)
    dismiss()
  }
  return (
    <PageToast message={t('meetingAppBlueprintChanged')} timeoutMs={8 * SECOND} onTimeout={onEnd}>
      <Button size="sm" onClick={apply}>
        {t('meetingAppApplyStructure')}
      </Button>
      <IconButton size="sm" label={common.t('dismiss')} onClick={dismiss}>
        <X />
      </IconButton>
    </PageToast>
  )
}

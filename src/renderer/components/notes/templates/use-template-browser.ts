import type { MeetingTemplate, TemplateFields } from '@shared/cloud/templates'
import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { cloneTemplate, createTemplate, updateTemplate } from './requests'
import type { TemplateDraft } from './TemplateForm'
import { useBlueprints } from './use-blueprints'

/** Which template is shown, and the one that is being written. */
export function useTemplateBrowser(isShownFirst: (template: MeetingTemplate) => boolean) {
  const { blueprints, refresh } = useBlueprints()
  const [shownId, setShownId] = useState<string>()
  const [editDraft, setEditDraft] = useState<TemplateDraft | null>(null)
  const shown = blueprints.find(({ id }) => id === shownId) ?? blueprints.find(isShownFirst) ?? blueprints[0]

  const clone = useMutation({
    async mutationFn(id: string) {
      const copy = await cloneTemplate(id)
      await refresh()
      setShownId(copy.id)
      // The person may have opened another form meanwhile.
      setEditDraft((open) => open ?? copy)
    },
    onError: (error) => console.error('[TemplateBrowser] Clone failed:', error),
  })

  async function save(fields: TemplateFields) {
    if (editDraft?.id) await updateTemplate(editDraft.id, fields)
    else setShownId((await createTemplate(fields)).id)
    await refresh()
    setEditDraft((open) => (open === editDraft ? null : open))
  }

  return {
    shown,
    shownId,
    setShownId,
    clone,
    editDraft,
    openDraft: (draft: TemplateDraft) => setEditDraft({ ...draft }),
    closeDraft: () => setEditDraft(null),
    save,
  }
}

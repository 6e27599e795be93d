import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { DialogFooter } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { Textarea } from '@renderer/components/ui/Textarea'
import { commonWords, useT } from '@renderer/lib/i18n'
import { TEMPLATE_LIMITS, type TemplateFields } from '@shared/cloud/templates'
import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { IconChooser } from './IconChooser'
import { SectionFields, withKey } from './SectionFields'
import { templateWords } from './words'

/** Without an id it is a new template. */
export type TemplateDraft = TemplateFields & { id?: string }

export const EMPTY_DRAFT: TemplateDraft = {
  name: '',
  emoji: null,
  category: '',
  meeting_context: '',
  sections_json: [{ heading: '', description: '' }],
}

interface TemplateFormProps {
  initial: TemplateDraft
  onSave: (fields: TemplateFields) => Promise<void>
  onCancel: () => void
}

export function TemplateForm({ initial, onSave, onCancel }: TemplateFormProps) {
  const { t } = useT(templateWords)
  const common = useT(commonWords)
  const [draft, setDraft] = useState(initial)
  const [sections, setSections] = useState(() => initial.sections_json.map(withKey))
  const save = useMutation({
    mutationFn: () =>
      onSave({
        name: draft.name.trim() || t('mtgTemplateUntitled'),
        emoji: draft.emoji ?? '',
        category: draft.category || 'general',
        meeting_context: draft.meeting_context,
        sections_json: sections
          .filter(({ heading, description }) => heading.trim() || description.trim())
          .map(({ heading, description }) => ({ heading, description })),
      }),
    onError: (error) => console.error('[TemplateBrowser] Save failed:', error),
  })

  return (
    <form
      className="flex min-h-0 flex-1 flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault()
        if (!save.isPending) save.mutate()
      }}
    >
      <div className="-m-1 flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-1">
        <div className="flex items-end gap-2">
          <Label className="grid flex-1 gap-1.5">
            {t('mtgTemplateName')}
            <Input
              autoFocus
              dir="auto"
              className="font-text"
              maxLength={TEMPLATE_LIMITS.name}
              value={draft.name}
              onChange={({ target }) => setDraft({ ...draft, name: target.value })}
            />
          </Label>
          <IconChooser template={draft} onChoose={(emoji) => setDraft({ ...draft, emoji })} />
        </div>
        <Label className="grid gap-1.5">
          {t('mtgTemplateContext')}
          <Textarea
            dir="auto"
            className="min-h-14 font-text"
            maxLength={TEMPLATE_LIMITS.text}
            value={draft.meeting_context}
            onChange={({ target }) => setDraft({ ...draft, meeting_context: target.value })}
          />
        </Label>
        <SectionFields sections={sections} onChange={setSections} />
      </div>
      {save.isError && <Alert variant="destructive">{t('mtgTemplateSaveFailed')}</Alert>}
      <DialogFooter>
        <Button variant="ghost" onClick={onCancel}>
          {common.t('cancel')}
        </Button>
        <Button type="submit" variant="main" loading={save.isPending}>
          {t('mtgTemplateSave')}
        </Button>
      </DialogFooter>
    </form>
  )
}

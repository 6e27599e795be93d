import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { Plus } from 'lucide-react'
import { EMPTY_DRAFT, TemplateForm } from './TemplateForm'
import { TemplateIcon } from './TemplateIcon'
import { TemplateList, TemplateRow } from './TemplateList'
import { useTemplateBrowser } from './use-template-browser'
import { templateWords } from './words'

interface TemplateBrowserModalProps {
  isShownFirst: (template: MeetingTemplate) => boolean
  onSelect: (template: MeetingTemplate) => void
  onClose: () => void
}

/** Shows what each template holds, and creates, copies and edits the person's own. */
export function TemplateBrowserModal({ isShownFirst, onSelect, onClose }: TemplateBrowserModalProps) {
  const { t } = useT(templateWords)
  const { shown, setShownId, clone, editDraft, openDraft, closeDraft, save } = useTemplateBrowser(isShownFirst)

  return (
    <Dialog open onOpenChange={() => (editDraft ? closeDraft() : onClose())}>
      <DialogContent className="h-150 max-w-180 overflow-hidden">
        <DialogHeader>
          <DialogTitle>{t(editDraft && !editDraft.id ? 'mtgTemplateNew' : 'mtgTemplates')}</DialogTitle>
          <DialogDescription>{t('mtgTemplatesAbout')}</DialogDescription>
        </DialogHeader>
        {editDraft && <TemplateForm initial={editDraft} onSave={save} onCancel={closeDraft} />}
        {!editDraft && (
          <>
            <div className="grid min-h-0 flex-1 grid-cols-[minmax(0,2fr)_minmax(0,3fr)] gap-4">
              <div className="-ms-1.5 overflow-y-auto">
                <TemplateList isSelected={({ id }) => id === shown?.id} onSelect={({ id }) => setShownId(id)} />
                <TemplateRow onClick={() => openDraft(EMPTY_DRAFT)}>
                  <Plus className="mx-1.25 size-3.75 text-tx2" />
                  {t('mtgTemplateNew')}
                </TemplateRow>
              </div>
              {shown && <TemplateOutline template={shown} className="overflow-y-auto rounded-row bg-muted p-4" />}
            </div>
            {clone.isError && <Alert variant="destructive">{t('mtgTemplateCloneFailed')}</Alert>}
            {shown && (
              <DialogFooter>
                <Button variant="ghost" loading={clone.isPending} onClick={() => clone.mutate(shown.id)}>
                  {t('mtgTemplateClone')}
                </Button>
                {!shown.is_builtin && <Button onClick={() => openDraft(shown)}>{t('mtgTemplateEdit')}</Button>}
                <Button variant="main" onClick={() => onSelect(shown)}>
                  {t('mtgTemplateUse')}
                </Button>
              </DialogFooter>
            )}
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

export function TemplateOutline({ template, className }: { template: MeetingTemplate; className?: string }) {
  return (
    <section aria-label={template.name} className={cn('wrap-anywhere flex flex-col gap-3', className)}>
      <h3 className="flex items-center gap-2.5 font-strong text-head">
        <TemplateIcon {...template} />
        <bdi>{template.name}</bdi>
      </h3>
      <p dir="auto" className="text-tx2 empty:hidden">
        {template.meeting_context}
      </p>
      {template.sections_json.map(({ heading, description }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: headings may repeat, and the list only shows them
        <div key={index} dir="auto">
          <h4 className="font-strong">{heading}</h4>
          <p className="text-small text-tx2">{description}</p>
        </div>
      ))}
    </section>
  )
}

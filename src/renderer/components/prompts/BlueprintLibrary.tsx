import { TemplateOutline } from '@renderer/components/notes/templates/TemplateBrowserModal'
import { EMPTY_DRAFT, TemplateForm } from '@renderer/components/notes/templates/TemplateForm'
import { TemplateList } from '@renderer/components/notes/templates/TemplateList'
import { useTemplateBrowser } from '@renderer/components/notes/templates/use-template-browser'
import { templateWords } from '@renderer/components/notes/templates/words'
import { ListAndPanel, usePageRoom } from '@renderer/components/page/ListAndPanel'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import { Plus } from 'lucide-react'
import { PromptsViewSwitch } from './PromptsViewSwitch'
import { promptWords } from './words'

/** The templates for the notes of a meeting. */
export function BlueprintLibrary() {
  const { t } = useT(templateWords)
  const page = useT(promptWords)
  const room = usePageRoom()
  const { shown, shownId, setShownId, clone, editDraft, openDraft, closeDraft, save } = useTemplateBrowser(() => false)
  return (
    <PageTemplate
      fillsHeight
      maxWidth="window"
      title={page.t('blueprintsTitle')}
      subtitle={t('mtgTemplatesAbout')}
      actions={
        <>
          <PromptsViewSwitch view="blueprints" />
          <Button onClick={() => openDraft(EMPTY_DRAFT)}>
            <Plus />
            {t('mtgTemplateNew')}
          </Button>
        </>
      }
    >
      <ListAndPanel
        room={room}
        list={
          <div className="-mx-1.5 min-h-0 flex-1 overflow-y-auto pb-6">
            <TemplateList isSelected={({ id }) => id === shown?.id} onSelect={({ id }) => setShownId(id)} />
          </div>
        }
        panel={
          shown && (
            <>
              <TemplateOutline template={shown} />
              {clone.isError && <Alert variant="destructive">{t('mtgTemplateCloneFailed')}</Alert>}
              <div className="flex gap-2">
                {!shown.is_builtin && <Button onClick={() => openDraft(shown)}>{t('mtgTemplateEdit')}</Button>}
                <Button
                  variant={shown.is_builtin ? 'soft' : 'ghost'}
                  loading={clone.isPending}
                  onClick={() => clone.mutate(shown.id)}
                >
                  {t('mtgTemplateClone')}
                </Button>
              </div>
            </>
          )
        }
        panelLabel={shown?.name ?? page.t('blueprintsTitle')}
        isPicked={shownId !== undefined}
        back={{ label: page.t('blueprintsTitle'), onBack: () => setShownId(undefined) }}
      />
      {editDraft && (
        <Dialog open onOpenChange={closeDraft}>
          <DialogContent className="h-150 max-w-160 overflow-hidden" aria-describedby={undefined}>
            <DialogHeader>
              <DialogTitle>{t(editDraft.id ? 'mtgTemplateEdit' : 'mtgTemplateNew')}</DialogTitle>
            </DialogHeader>
            <TemplateForm initial={editDraft} onSave={save} onCancel={closeDraft} />
          </DialogContent>
        </Dialog>
      )}
    </PageTemplate>
  )
}

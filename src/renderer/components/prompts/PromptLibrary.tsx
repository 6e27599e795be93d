import { BannerCard, HelpButton, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { promptsHelp } from '@renderer/components/help/sections'
import { ROW_TITLE_CLASSES } from '@renderer/components/library/use-row-list'
import { ListAndPanel, usePageRoom } from '@renderer/components/page/ListAndPanel'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { cn } from '@renderer/components/ui/cn'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useMenuItems } from '@renderer/components/ui/menu-items'
import { SearchField } from '@renderer/components/ui/SearchField'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import {
  listPrompts,
  promptCategoryLabel,
  useDeletePrompt,
  useExportPrompts,
  useImportPrompts,
  usePrompts,
  useSeedStarterPrompts,
  useTogglePromptFavorite,
} from '@renderer/lib/ai/prompts'
import { explainError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useGoBackTo } from '@renderer/lib/navigation/use-go-to'
import { notify } from '@renderer/lib/notify'
import type { ImportMode, Prompt, PromptExportItem } from '@shared/cloud/prompts'
import { collapseSpaces } from '@shared/summary/answer-text'
import { buildRawTemplate, INPUT_PLACEHOLDER, parseRawTemplate } from '@shared/text/prompt-template'
import { Download, Ellipsis, ListPlus, Plus, Sparkles, Star, Upload } from 'lucide-react'
import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ImportPromptsModal } from './ImportPromptsModal'
import { PromptEditor } from './PromptEditor'
import { PromptsViewSwitch } from './PromptsViewSwitch'
import { NewPrompt, PromptWizard } from './PromptWizard'
import { promptWords } from './words'

type OpenDialog =
  { kind: 'editor'; prompt?: Prompt } | { kind: 'wizard' } | { kind: 'import' } | { kind: 'delete'; prompt: Prompt }

const HREF = '/ask/prompts'
const hrefOf = (id: string) => `${HREF}?prompt=${encodeURIComponent(id)}`

/** The saved prompts: found, read, written and changed in one place. */
export function PromptLibrary() {
  const { t } = useT(promptWords)
  const room = usePageRoom()
  const [params] = useSearchParams()
  const goBackTo = useGoBackTo()
  const help = useSectionHelp(promptsHelp)
  const [search, setSearch] = useState('')
  const [onlyStarred, setOnlyStarred] = useState(false)
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const query = usePrompts()
  const prompts = query.data ?? []
  const shown = listPrompts(prompts, search, onlyStarred, (category) => promptCategoryLabel(category, t))
  const pickedId = params.get('prompt')
  const open = prompts.find(({ id }) => id === pickedId) ?? (room.isNarrow ? undefined : shown[0])
  const isPicked = pickedId !== null && open !== undefined

  const list = (
    <>
      <BannerCard {...promptsHelp} content={promptsHelp.banner} />
      {prompts.length > 0 && (
        <div className="flex flex-wrap items-center gap-3 pb-3">
          <SearchField label={t('promptsSearch')} value={search} onChange={setSearch} />
          <SegmentedControl
            aria-label={t('promptsFilter')}
            value={onlyStarred ? 'starred' : 'all'}
            onValueChange={(value) => setOnlyStarred(value === 'starred')}
            className="ms-auto"
          >
            <Segment value="all">{t('promptsAll')}</Segment>
            <Segment value="starred">{t('promptsStarred')}</Segment>
          </SegmentedControl>
        </div>
      )}
      <PromptRows query={query} shown={shown} openId={open?.id} onNew={() => setDialog({ kind: 'editor' })} />
    </>
  )
  return (
    <PageTemplate
      fillsHeight
      maxWidth="window"
      noHeader={room.isNarrow && isPicked}
      title={t('promptsTitle')}
      subtitle={t('promptsSubtitle')}
      actions={
        <>
          <PromptsViewSwitch view="prompts" />
          <Button onClick={() => setDialog({ kind: 'editor' })}>
            <Plus />
            {t('promptsNew')}
          </Button>
          <LibraryMenu hasPrompts={prompts.length > 0} onOpen={(kind) => setDialog({ kind })} />
          <HelpButton onClick={help.open} />
        </>
      }
    >
      <ListAndPanel
        room={room}
        list={list}
        panel={
          open && (
            <PromptDetails
              prompt={open}
              onEdit={() => setDialog({ kind: 'editor', prompt: open })}
              onDelete={() => setDialog({ kind: 'delete', prompt: open })}
            />
          )
        }
        panelLabel={open?.displayName ?? t('promptsTitle')}
        isPicked={isPicked}
        back={{ label: t('promptsTitle'), onBack: () => goBackTo(HREF) }}
      />
      {dialog && <LibraryDialog key={dialog.kind} dialog={dialog} onChange={setDialog} />}
    </PageTemplate>
  )
}

function useAddStarters() {
  const { t } = useT(promptWords)
  const seed = useSeedStarterPrompts()
  return useBusyAction(async () => {
    try {
      const { created } = await seed.mutateAsync(undefined)
      const count = Number(created) || 0
      if (count > 0) notify('success', t('v2AskPromptsTemplatesAdded', { count }))
      else notify('info', t('v2AskPromptsTemplatesAll'))
    } catch {
      notify('error', t('v2AskPromptsTemplatesFailed'))
    }
  })
}

function LibraryMenu({ hasPrompts, onOpen }: { hasPrompts: boolean; onOpen(kind: 'wizard' | 'import'): void }) {
  const { t } = useT(promptWords)
  const menu = useMenuItems()
  const exportAll = useExportPrompts()
  const [addStarters] = useAddStarters()
  const exportFile = () => exportAll.mutate(undefined, { onError: () => notify('error', t('promptsExportFailed')) })

  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('promptsMore')}>
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" onCloseAutoFocus={menu.onCloseAutoFocus}>
        {menu.drawItems([
          { label: t('promptsWizard'), icon: Sparkles, onClick: () => onOpen('wizard') },
          { label: t('promptsStarters'), icon: ListPlus, onClick: addStarters },
          { label: t('promptsImport'), icon: Upload, onClick: () => onOpen('import') },
          { label: t('promptsExport'), icon: Download, disabled: !hasPrompts, onClick: exportFile },
        ])}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

interface LibraryDialogProps {
  dialog: OpenDialog
  onChange(dialog: OpenDialog | null): void
}

function LibraryDialog({ dialog, onChange }: LibraryDialogProps) {
  const { t } = useT(promptWords)
  const importPrompts = useImportPrompts()
  const deletePrompt = useDeletePrompt()
  const close = () => onChange(null)

  async function runImport(prompts: PromptExportItem[], mode: ImportMode): Promise<boolean> {
    try {
      const { imported, skipped } = await importPrompts.mutateAsync({ prompts, mode })
      notify('success', t('promptImportDone', { imported, skipped }))
      return true
    } catch (error) {
      notify('error', t('promptImportFailed'), { body: explainError(error) })
      return false
    }
  }
  async function remove(prompt: Prompt) {
    try {
      await deletePrompt.mutateAsync(prompt.id)
      return true
    } catch {
      notify('error', t('promptsDeleteFailed'))
      return false
    }
  }

  if (dialog.kind === 'editor') {
    return dialog.prompt ? <PromptEditor prompt={dialog.prompt} onClose={close} /> : <NewPrompt onClose={close} />
  }
  if (dialog.kind === 'wizard') return <PromptWizard onClose={close} />
  if (dialog.kind === 'import') {
    return <ImportPromptsModal onImport={runImport} isImporting={importPrompts.isPending} onClose={close} />
  }
  return (
    <ConfirmDialog
      open
      onOpenChange={close}
      title={t('promptsDeleteTitle', { name: dialog.prompt.displayName })}
      description={t('promptsDeleteBody')}
      confirmText={t('promptsDelete')}
      variant="destructive"
      onConfirm={() => remove(dialog.prompt)}
    />
  )
}

interface PromptRowsProps {
  query: ReturnType<typeof usePrompts>
  shown: Prompt[]
  openId: string | undefined
  onNew(): void
}

function PromptRows({ query, shown, openId, onNew }: PromptRowsProps) {
  const { t } = useT(promptWords)
  const common = useT(commonWords)
  const [addStarters, isAdding] = useAddStarters()
  const centred = 'my-auto min-h-0 overflow-y-auto pb-[12%]'
  if (query.isPending) {
    return (
      <div role="status" aria-label={common.t('loading')} className="flex flex-col gap-9 pt-6">
        {['w-48', 'w-64', 'w-56'].map((width) => (
          <Skeleton key={width} className={width} />
        ))}
      </div>
    )
  }
  if (!query.data) {
    const action = (
      <Button loading={query.isFetching} onClick={() => query.refetch()}>
        {common.t('tryAgain')}
      </Button>
    )
    const reason = explainError(query.error)
    return (
      <EmptyState role="alert" title={t('promptsFailed')} description={reason} action={action} className={centred} />
    )
  }
  if (query.data.length === 0) {
    const action = (
      <>
        <Button onClick={onNew}>{t('promptsNew')}</Button>
        <Button variant="ghost" loading={isAdding} onClick={addStarters}>
          {t('promptsStarters')}
        </Button>
      </>
    )
    return (
      <EmptyState
        accent
        title={t('promptsEmptyTitle')}
        description={t('promptsEmptyBody')}
        action={action}
        className={centred}
      />
    )
  }
  if (shown.length === 0) return <EmptyState role="status" title={t('promptsNoneFits')} className={centred} />
  return (
    <ul aria-label={t('promptsTitle')} className="-mx-3 min-h-0 flex-1 overflow-y-auto pb-6">
      {shown.map((prompt) => (
        <PromptRow key={prompt.id} prompt={prompt} isOpen={prompt.id === openId} />
      ))}
    </ul>
  )
}

function PromptRow({ prompt, isOpen }: { prompt: Prompt; isOpen: boolean }) {
  const { t } = useT(promptWords)
  const star = useTogglePromptFavorite()
  const { id, name, displayName, description, category, isFavorite, usageCount } = prompt
  return (
    <li
      className={cn(
        'relative flex h-14 items-center gap-3 rounded-row px-3 hover:bg-hover has-[a:focus-visible]:bg-hover',
        isOpen && 'bg-here hover:bg-here',
      )}
    >
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t('promptsStar', { name: displayName })}
        aria-pressed={isFavorite}
        disabled={star.isPending}
        onClick={() => star.mutate(id, { onError: () => notify('error', t('promptsStarFailed')) })}
        className="-ms-1.5 z-1 text-tx3 aria-pressed:text-tx2 aria-pressed:*:fill-current"
      >
        <Star />
      </Button>
      <div className="min-w-0 flex-1">
        <div className="flex items-baseline gap-2.5">
          <Link to={hrefOf(id)} aria-current={isOpen || undefined} className={cn('flex min-w-0', ROW_TITLE_CLASSES)}>
            <bdi className="truncate">{displayName}</bdi>
          </Link>
          <span dir="ltr" className="shrink-0 text-small text-tx2">
            /{name}
          </span>
        </div>
        <p dir="auto" className="truncate text-small text-tx2">
          {description}
        </p>
      </div>
      <span className="@6xl/page:block hidden w-28 shrink-0 truncate text-small text-tx2">
        {category && promptCategoryLabel(category, t)}
      </span>
      <span className="w-16 shrink-0 text-end text-small text-tx2 tabular-nums">
        {t('promptsUses', { count: usageCount })}
      </span>
    </li>
  )
}

const PART_LABELS = [
  ['role', 'promptPartRole'],
  ['context', 'promptPartContext'],
  ['task', 'promptPartTask'],
  ['outputFormat', 'promptPartOutputFormat'],
  ['constraints', 'promptPartConstraints'],
] as const

interface PromptDetailsProps {
  prompt: Prompt
  onEdit(): void
  onDelete(): void
}

function PromptDetails({ prompt, onEdit, onDelete }: PromptDetailsProps) {
  const { t } = useT(promptWords)
  const template = prompt.templateRaw.trim() || buildRawTemplate(prompt)
  const placeholder = prompt.inputPlaceholder || INPUT_PLACEHOLDER
  const parts = parseRawTemplate(template)
  // What stands outside the parts is sent too, so such a text is shown whole.
  const isAllInParts = collapseSpaces(buildRawTemplate(parts, placeholder)) === collapseSpaces(template)
  const shown = PART_LABELS.flatMap(([part, label]) =>
    isAllInParts && parts[part] ? [{ label: t(label), text: parts[part] }] : [],
  )
  return (
    <>
      <header>
        <h2 className="wrap-anywhere font-strong text-lead">
          <bdi>{prompt.displayName}</bdi>
        </h2>
        <p className="text-tx2">
          <bdi dir="ltr">/{prompt.name}</bdi>
        </p>
      </header>
      {(shown.length > 0 ? shown : [{ label: t('promptPartTemplate'), text: template }]).map(({ label, text }) => (
        <div key={label}>
          <h3 className="text-small text-tx2">{label}</h3>
          <p dir="auto" className="wrap-anywhere select-text whitespace-pre-wrap">
            <PromptText text={text} placeholder={placeholder} />
          </p>
        </div>
      ))}
      <div className="flex gap-2">
        <Button onClick={onEdit}>{t('promptsEdit')}</Button>
        <Button variant="ghost" onClick={onDelete}>
          {t('promptsDelete')}
        </Button>
      </div>
    </>
  )
}

/** The place of the words that are typed after the command is drawn as one. */
function PromptText({ text, placeholder }: { text: string; placeholder: string }) {
  const { t } = useT(promptWords)
  return text.split(placeholder).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have nothing but their order
    <span key={index}>
      {index > 0 && (
        <span className="mx-0.5 rounded-mark px-1.25 text-small text-tx2 inset-ring inset-ring-line2">
          {t('promptsYourWords')}
        </span>
      )}
      {piece}
    </span>
  ))
}

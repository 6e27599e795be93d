import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { FactLine } from '@renderer/components/ui/FactLine'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, useT } from '@renderer/lib/i18n'
import { isEscape } from '@renderer/lib/keys'
import { actionItemOwner } from '@renderer/lib/reader/action-items'
import {
  ACTION_ITEM_FIELD_MAX,
  type ActionItem,
  type ActionItemEdit,
  type TranscriptSpeaker,
} from '@shared/cloud/transcripts'
import { Pencil } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, useId, useRef, useState } from 'react'
import type { ActionItemActions } from './use-action-items'
import { summaryWords } from './words'

interface ActionItemRowProps {
  item: ActionItem
  actions: ActionItemActions
  /** Puts the names of the voices in the place of their labels. */
  voices: readonly TranscriptSpeaker[]
  /** In smaller type, for a narrow column. */
  compact?: boolean
}

export function ActionItemRow({ item, actions, voices, compact = false }: ActionItemRowProps) {
  const { t } = useT(summaryWords)
  const { action, done, due } = item
  const [isEditing, setEditing] = useState(false)
  const pencil = useRef<HTMLButtonElement>(null)

  function close() {
    setEditing(false)
    requestAnimationFrame(() => takeLostFocus(pencil.current))
  }

  return (
    <li className="group/item relative flex items-start gap-3">
      {actions.canTick && item.key ? (
        <Checkbox
          checked={done}
          aria-label={t(done ? 'v2ReaderMarkNotDone' : 'v2ReaderMarkDone', { action })}
          className="mt-0.5 rounded-round aria-checked:bg-ok"
          onCheckedChange={(next) => void actions.tick(item, next === true)}
        />
      ) : (
        <span aria-hidden className="mx-1.5 mt-2 size-1.5 shrink-0 rounded-round bg-tx3" />
      )}
      <div className="wrap-anywhere min-w-0 flex-1">
        <p dir="auto" className={cn('w-fit', !compact && 'text-read', done && 'text-tx3 line-through')}>
          {action}
        </p>
        {isEditing ? (
          <EditForm item={item} onSave={(edit) => actions.edit(item, edit)} onClose={close} />
        ) : (
          <p className="text-small text-tx3 empty:hidden">
            <FactLine facts={[actionItemOwner(item.owner, voices), due]} />
          </p>
        )}
      </div>
      {actions.canEdit && !isEditing && (
        <IconButton
          ref={pencil}
          size="sm"
          label={t('v2ReaderEditItem', { action })}
          className={cn(
            'opacity-0 focus-visible:opacity-100 group-focus-within/item:opacity-100 group-hover/item:opacity-100',
            // A narrow column has no room to keep free for it.
            compact && 'absolute end-0 -top-1 bg-bg',
          )}
          onClick={() => setEditing(true)}
        >
          <Pencil className="size-3.5" />
        </IconButton>
      )}
    </li>
  )
}

interface EditFormProps {
  item: ActionItem
  onSave(edit: ActionItemEdit): Promise<boolean>
  onClose(): void
}

function EditForm({ item, onSave, onClose }: EditFormProps) {
  const { t } = useT(summaryWords)
  const common = useT(commonWords)
  const id = useId()
  const [owner, setOwner] = useState(item.owner ?? '')
  const [due, setDue] = useState(item.due ?? '')
  const [save, isSaving] = useBusyAction(async () => {
    if (await onSave({ owner: owner.trim(), due: due.trim() })) onClose()
  })

  function submit(event: FormEvent) {
    event.preventDefault()
    void save()
  }
  function cancelOnEscape(event: KeyboardEvent) {
    if (!isEscape(event.nativeEvent)) return
    event.preventDefault()
    onClose()
  }

  return (
    <form className="mt-2 flex flex-wrap items-end gap-3" onSubmit={submit} onKeyDown={cancelOnEscape}>
      <div className="flex min-w-40 flex-1 flex-col gap-1">
        <Label htmlFor={`${id}-owner`}>{t('v2ReaderItemOwner')}</Label>
        <Input
          id={`${id}-owner`}
          autoFocus
          maxLength={ACTION_ITEM_FIELD_MAX}
          value={owner}
          onChange={({ target }) => setOwner(target.value)}
        />
      </div>
      <div className="flex min-w-40 flex-1 flex-col gap-1">
        <Label htmlFor={`${id}-due`}>{t('v2ReaderItemDue')}</Label>
        <Input
          id={`${id}-due`}
          maxLength={ACTION_ITEM_FIELD_MAX}
          value={due}
          onChange={({ target }) => setDue(target.value)}
        />
      </div>
      <div className="flex gap-2">
        <Button type="submit" loading={isSaving}>
          {t('v2ReaderItemSave')}
        </Button>
        <Button variant="ghost" onClick={onClose}>
          {common.t('cancel')}
        </Button>
      </div>
    </form>
  )
}

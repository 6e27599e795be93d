import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { commonWords, useT } from '@renderer/lib/i18n'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import type { MeetingTemplate } from '@shared/cloud/templates'
import { isNonEmptyText } from '@shared/json'
import { Check, Heart } from 'lucide-react'
import { type ComponentProps, type KeyboardEvent, useState } from 'react'
import { groupByCategory } from './group-by-category'
import { TemplateIcon } from './TemplateIcon'
import { useBlueprints } from './use-blueprints'
import { templateWords } from './words'

interface TemplateListProps {
  isSelected: (template: MeetingTemplate) => boolean
  onSelect: (template: MeetingTemplate) => void
}

/** The favourites come first. A new mark counts from the next opening, so that no row moves under the pointer. */
export function TemplateList({ isSelected, onSelect }: TemplateListProps) {
  const { t } = useT(templateWords)
  const common = useT(commonWords)
  const { blueprints, loading, failed, refresh } = useBlueprints()
  const [favourites, toggleFavourite] = useFavourites()
  const [first] = useState(favourites)

  if (loading) return [1, 2, 3].map((row) => <Skeleton key={row} className="m-1.5 h-7" />)
  if (failed) {
    return (
      <div role="alert" className="flex flex-col items-start gap-2 p-2.5 text-tx2">
        {t('mtgTemplatesFailed')}
        <Button size="sm" onClick={() => refresh()}>
          {common.t('tryAgain')}
        </Button>
      </div>
    )
  }

  const isFirst = ({ id }: MeetingTemplate) => first.includes(id)
  const groups = [
    { category: 'favourites', templates: blueprints.filter(isFirst) },
    ...groupByCategory(blueprints.filter((template) => !isFirst(template))),
  ]
  return groups.map(({ category, templates }) => {
    const name = t('mtgTemplateCategory', { category, name: category })
    if (templates.length === 0) return null
    return (
      <ul key={category} aria-label={name}>
        <li aria-hidden className="px-1.5 pt-2 pb-0.5 text-note text-tx3">
          {name}
        </li>
        {templates.map((template) => (
          <li key={template.id} className="group flex items-center gap-0.5">
            <TemplateRow aria-current={isSelected(template)} onClick={() => onSelect(template)}>
              <TemplateIcon {...template} size={15} />
              <bdi className="min-w-0 truncate" title={template.name}>
                {template.name}
              </bdi>
              {isSelected(template) && <Check className="ms-auto text-tx2" />}
            </TemplateRow>
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={t('mtgTemplateFavourite', { name: template.name })}
              aria-pressed={favourites.includes(template.id)}
              className="text-tx3 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 aria-pressed:opacity-100 aria-pressed:*:fill-current"
              onClick={() => toggleFavourite(template.id)}
            >
              <Heart className="size-3.5" />
            </Button>
          </li>
        ))}
      </ul>
    )
  })
}

/** The arrow keys move between the rows of one dialog. */
export function TemplateRow({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      data-template-row
      className={cn(
        'flex min-h-9 w-full min-w-0 items-center gap-2.5 rounded-chip px-1.5 text-start -outline-offset-2 hover:bg-hover aria-[current=true]:font-label',
        className,
      )}
      onKeyDown={moveFocus}
      {...props}
    />
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  event.preventDefault()
  const dialog = event.currentTarget.closest('[role="dialog"]')
  const rows = [...(dialog?.querySelectorAll<HTMLElement>('[data-template-row]') ?? [])]
  rows.at((rows.indexOf(event.currentTarget) + step) % rows.length)?.focus()
}

const storageKey = () => namespacedCacheKey('templates', 'favourites')

/** The ids of the templates that this account marked on this computer. */
function useFavourites(): [ids: string[], toggle: (id: string) => void] {
  const [ids, setIds] = useState(() => {
    const stored = localStore.readJson(storageKey())
    return Array.isArray(stored) ? stored.filter(isNonEmptyText) : []
  })

  function toggle(id: string) {
    const next = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]
    setIds(next)
    localStore.writeJson(storageKey(), next)
  }
  return [ids, toggle]
}

import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { initialsOf } from '@renderer/components/ui/initials'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { sharedAgo } from '@renderer/lib/sharing/suggestions'
import type { ShareSuggestion } from '@shared/cloud/sharing'
import { shareWords } from './words'

interface EmailSuggestionListProps {
  /** Its options have the ids `id-0`, `id-1` and so on. */
  id: string
  suggestions: readonly ShareSuggestion[]
  marked: number
  onPick(email: string): void
}

export function EmailSuggestionList({ id, suggestions, marked, onPick }: EmailSuggestionListProps) {
  const { t } = useT(shareWords)
  const locale = useEffectiveUiLanguage()
  return (
    <div
      id={id}
      role="listbox"
      tabIndex={-1}
      aria-label={t('shareModalSuggestions')}
      className="absolute inset-x-0 top-full z-menu mt-1 max-h-56 overflow-y-auto rounded-menu bg-pop p-1 shadow-pop"
    >
      {suggestions.map(({ email, name, photoUrl, lastSharedAt }, index) => (
        <button
          key={email}
          id={`${id}-${index}`}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === marked}
          // Before a click the field would lose the focus.
          onMouseDown={(event) => {
            event.preventDefault()
            onPick(email)
          }}
          className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover aria-selected:bg-here')}
        >
          <PhotoAvatar src={photoUrl} fallback={initialsOf(name || email)} />
          <span className="min-w-0 flex-1 leading-tight">
            {name && <bdi className="block truncate">{name}</bdi>}
            <bdi className={cn('block truncate', name && 'text-note text-tx3')}>{email}</bdi>
          </span>
          {lastSharedAt && <span className="shrink-0 text-note text-tx3">{sharedAgo(lastSharedAt, locale)}</span>}
        </button>
      ))}
    </div>
  )
}

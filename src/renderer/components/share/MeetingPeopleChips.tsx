import { Button } from '@renderer/components/ui/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import type { RecordingPerson } from '@shared/cloud/people'
import { Plus } from 'lucide-react'
import { shareWords } from './words'

interface MeetingPeopleChipsProps {
  people: readonly RecordingPerson[]
  /** Nothing is sent yet. */
  onAdd(email: string): void
}

export function MeetingPeopleChips({ people, onAdd }: MeetingPeopleChipsProps) {
  const { t } = useT(shareWords)
  if (people.length === 0) return null
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      <span className="text-note text-tx3">{t('sharePeopleInMeeting')}</span>
      {people.map(({ name, email }) => (
        <Tooltip key={email}>
          <TooltipTrigger asChild>
            <Button
              size="sm"
              variant="outline"
              aria-label={t('shareAddMeetingPerson', { name: name || email, email })}
              onClick={() => onAdd(email)}
            >
              <Plus className="size-3.5" />
              <bdi className="max-w-44 truncate">{name || email}</bdi>
            </Button>
          </TooltipTrigger>
          <TooltipContent>{email}</TooltipContent>
        </Tooltip>
      ))}
    </div>
  )
}

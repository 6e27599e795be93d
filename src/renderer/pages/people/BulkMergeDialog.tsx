import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Label } from '@renderer/components/ui/Label'
import { Radio, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { PersonRef, PersonSummary } from '@shared/cloud/people'
import { useId, useState } from 'react'
import { PersonAvatar } from './PersonAvatar'
import { peopleWords } from './words'

interface BulkMergeDialogProps {
  people: readonly MergedPerson[]
  onMerge(into: PersonRef, options: { alsoInTranscripts: boolean }): Promise<void>
  onClose(): void
}

type MergedPerson = PersonRef & Partial<Pick<PersonSummary, 'photoUrl' | 'recordingCount'>>

/** Which of several names stays. */
export function BulkMergeDialog({ people, onMerge, onClose }: BulkMergeDialogProps) {
  const { t } = useT(peopleWords)
  const common = useT(commonWords)
  const id = useId()
  const [keptKey, setKeptKey] = useState('')
  const [isInTranscripts, setInTranscripts] = useState(false)
  const kept = people.find(({ key }) => key === keptKey)
  const [merge, isBusy] = useBusyAction(async () => {
    if (kept) await onMerge(kept, { alsoInTranscripts: isInTranscripts })
    onClose()
  })
  return (
    <Dialog open onOpenChange={() => !isBusy && onClose()}>
      <DialogContent hideClose>
        <DialogHeader>
          <DialogTitle>{t('bulkMergeTitle')}</DialogTitle>
          <DialogDescription>{t('bulkMergeBody')}</DialogDescription>
        </DialogHeader>
        <RadioGroup
          aria-label={t('bulkMergeTitle')}
          value={keptKey}
          onValueChange={setKeptKey}
          className="-mx-2 flex max-h-80 flex-col overflow-y-auto"
        >
          {people.map((person) => (
            <Label
              key={person.key}
              htmlFor={`${id}-${person.key}`}
              className="flex items-center gap-3 rounded-row px-2 py-2 text-ui hover:bg-hover"
            >
              <Radio id={`${id}-${person.key}`} value={person.key} aria-label={person.name} />
              <PersonAvatar person={person} className="size-7 text-note" />
              <bdi className="min-w-0 flex-1 truncate">{person.name}</bdi>
              {person.recordingCount !== undefined && (
                <span className="shrink-0 font-text text-small text-tx3">
                  {t('meetings', { count: person.recordingCount })}
                </span>
              )}
            </Label>
          ))}
        </RadioGroup>
        {kept && <MergeTranscriptsOption name={kept.name} isTicked={isInTranscripts} onChange={setInTranscripts} />}
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="ghost" disabled={isBusy}>
              {common.t('cancel')}
            </Button>
          </DialogClose>
          <Button variant="main" disabled={!kept} loading={isBusy} onClick={merge} className="max-w-full">
            <span className="truncate">{kept ? t('keepName', { name: kept.name }) : t('pickName')}</span>
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface MergeTranscriptsOptionProps {
  name: string
  isTicked: boolean
  onChange(isTicked: boolean): void
}

export function MergeTranscriptsOption({ name, isTicked, onChange }: MergeTranscriptsOptionProps) {
  const { t } = useT(peopleWords)
  const id = useId()
  return (
    <div className="flex items-start gap-2.5">
      <Checkbox
        id={id}
        checked={isTicked}
        aria-describedby={`${id}-help`}
        onCheckedChange={(checked) => onChange(checked === true)}
      />
      <div className="min-w-0">
        <Label htmlFor={id} className="wrap-anywhere font-text text-ui">
          {t('mergeAlsoTranscripts', { name })}
        </Label>
        <p id={`${id}-help`} className="text-small text-tx3">
          {t('mergeAlsoHelp')}
        </p>
      </div>
    </div>
  )
}

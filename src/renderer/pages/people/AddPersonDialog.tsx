import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useLatestRun } from '@renderer/components/voice/conversation/use-latest-run'
import { useT } from '@renderer/lib/i18n'
import { cleanAddedName } from '@renderer/lib/people/model'
import { findPersonByName } from '@renderer/lib/people/requests'
import type { PersonRef } from '@shared/cloud/people'
import { foldWords } from '@shared/text/fold'
import { Link2, type LucideIcon, Mic } from 'lucide-react'
import { useId, useState } from 'react'
import { voiceAskWords } from './voice-words'

/** `record`: their voice is recorded now, with them in the room. `link`: they record it alone. */
export type AddPersonChoice = 'record' | 'link'

interface AddPersonDialogProps {
  choices: readonly AddPersonChoice[]
  onChoose(choice: AddPersonChoice, name: string): void
  /** Shows somebody who is on People already. */
  onOpenPerson(key: string): void
  onClose(): void
}

/** A name, and then how their voice comes. Mounted while it is open. */
export function AddPersonDialog({ choices, onChoose, onOpenPerson, onClose }: AddPersonDialogProps) {
  const { t } = useT(voiceAskWords)
  const id = useId()
  const [typed, setTyped] = useState('')
  const [running, setRunning] = useState<AddPersonChoice | null>(null)
  const [existing, setExisting] = useState<PersonRef | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const startLookup = useLatestRun()
  const name = cleanAddedName(typed)
  const canChoose = foldWords(name) !== '' && running === null

  async function choose(choice: AddPersonChoice) {
    if (!canChoose) return
    const signal = startLookup()
    setRunning(choice)
    setFailed(false)
    try {
      const known = await findPersonByName(name)
      // The next step opens the microphone, which must not happen once this is closed or the name is another.
      if (signal.aborted) return
      if (known) setExisting(known)
      else onChoose(choice, name)
    } catch (error) {
      if (signal.aborted) return
      console.warn('[People] add a person: lookup failed:', error)
      setFailed(true)
    }
    setRunning(null)
  }
  const card = (choice: AddPersonChoice, icon: LucideIcon, title: string, help: string) =>
    choices.includes(choice) && (
      <ChoiceCard
        icon={icon}
        title={title}
        help={help}
        isRunning={running === choice}
        disabled={!canChoose}
        onClick={() => void choose(choice)}
      />
    )
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('addPerson')}</DialogTitle>
        </DialogHeader>
        <div className="flex flex-col gap-1.5">
          <Label htmlFor={id}>{t('addName')}</Label>
          <Input
            id={id}
            autoFocus
            autoComplete="off"
            dir="auto"
            value={typed}
            onChange={({ target }) => {
              startLookup()
              setRunning(null)
              setTyped(target.value)
              setExisting(null)
            }}
          />
        </div>
        {existing ? (
          <NotificationBanner
            intent="info"
            title={t('addExists', { name: existing.name })}
            action={{ label: t('addOpen', { name: existing.name }), onClick: () => onOpenPerson(existing.key) }}
          />
        ) : (
          <div className="flex gap-2 max-sm:flex-col">
            {card('record', Mic, t('addRecord'), t('addRecordHelp'))}
            {card('link', Link2, t('addLink'), t('addLinkHelp'))}
          </div>
        )}
        {hasFailed && <NotificationBanner intent="error" title={t('addFailed')} />}
      </DialogContent>
    </Dialog>
  )
}

interface ChoiceCardProps {
  icon: LucideIcon
  title: string
  help: string
  isRunning: boolean
  disabled: boolean
  onClick(): void
}

function ChoiceCard({ icon: Icon, title, help, isRunning, disabled, onClick }: ChoiceCardProps) {
  return (
    <Button
      variant="outline"
      disabled={disabled}
      onClick={onClick}
      className="h-auto flex-1 flex-col items-start gap-1 whitespace-normal rounded-row px-3.5 py-3 text-start"
    >
      <span className="flex items-center gap-2.5">
        {isRunning ? <Spinner className="size-4" /> : <Icon />}
        {title}
      </span>
      <span className="font-text text-small text-tx2">{help}</span>
    </Button>
  )
}

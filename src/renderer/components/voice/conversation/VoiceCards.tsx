import { useOwnerFirstName } from '@renderer/lib/voice/queries'
import { MetInPersonDialog } from './MetInPersonDialog'
import { SaveAsMyVoiceDialog } from './SaveAsMyVoiceDialog'
import { WhosHereDialog } from './WhosHereDialog'

/** `label` is the letter under which the user speaks. */
export type VoiceCard = { name: 'met-in-person' | 'whos-here' } | { name: 'save-as-mine'; label: string }

interface VoiceCardsProps {
  /** The one that is open. */
  card: VoiceCard | null
  /** Nobody in the conversation is known to be the user. */
  askOwner: boolean
  onCardChange(card: VoiceCard | null): void
}

/** The cards with which a running conversation learns its voices. Loaded when the first one is opened. */
export default function VoiceCards({ card, askOwner, onCardChange }: VoiceCardsProps) {
  const ownerName = useOwnerFirstName()
  const close = (isOpen: boolean) => isOpen || onCardChange(null)
  return (
    <>
      <MetInPersonDialog
        open={card?.name === 'met-in-person'}
        onOpenChange={close}
        requesterName={ownerName}
        onJustForToday={() => onCardChange({ name: 'whos-here' })}
      />
      <WhosHereDialog
        open={card?.name === 'whos-here'}
        onOpenChange={close}
        askOwner={askOwner}
        ownerName={ownerName}
      />
      <SaveAsMyVoiceDialog
        open={card?.name === 'save-as-mine'}
        onOpenChange={close}
        label={card?.name === 'save-as-mine' ? card.label : undefined}
      />
    </>
  )
}
